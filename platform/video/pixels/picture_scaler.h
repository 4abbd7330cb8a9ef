// Converts pictures to another format and size, with libswscale.
#pragma once

#include "platform/video/pixels/picture.h"

struct AVFrame;
struct SwsContext;

namespace video {

// One thread at a time. It sets itself up anew whenever formats or sizes change.
class PictureScaler {
 public:
  enum class Quality { kFast, kSmooth };

  explicit PictureScaler(Quality quality = Quality::kFast) : quality_(quality) {}

  // Each fills `to`, and writes nothing beside it. False when libswscale can't do it, or
  // there is no memory. The source is followed by kPicturePadding readable bytes.
  bool Convert(const Picture& from, const Picture& to);
  // From a decoder's picture of any format.
  bool Convert(const AVFrame& from, ColourMatrix matrix, const Picture& to);

 private:
  struct Job {
    int from_format = -1;  // as FFmpeg numbers them
    int from_width = 0;
    int from_height = 0;
    ColourMatrix matrix{};
    PictureLayout to;
    bool operator==(const Job&) const = default;
  };
  struct FreeContext {
    void operator()(SwsContext* context) const;
  };

  bool Prepare(const Job& job);
  bool Run(const Job& job, const uint8_t* const planes[], const int strides[], const Picture& to);

  const Quality quality_;
  Job job_;
  std::unique_ptr<SwsContext, FreeContext> context_;
  PictureBuffer wider_;  // for targets that libswscale would overrun
};

}  // namespace video
