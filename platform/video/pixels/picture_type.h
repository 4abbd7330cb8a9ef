// What the media type of uncompressed pictures says, as renderers read it.
#pragma once

#include "platform/graph/interfaces.h"
#include "platform/video/pixels/picture.h"

namespace video {

struct PictureType {
  // Nothing unless it is a FORMAT_VideoInfo2 of a valid layout. RGB has to be top-down.
  static std::optional<PictureType> Read(const MediaType& type);
  // The same for NV12, YV12 and YUY2 alone.
  static std::optional<PictureType> ReadYuv(const MediaType& type);

  // Nothing when the sample is too small.
  std::optional<Picture> PictureIn(IMediaSample* sample) const;

  PictureLayout layout;
  SIZE aspect{1, 1};              // of the whole picture; both are above 0
  REFERENCE_TIME frame_time = 0;  // 0 when it isn't known
};

}  // namespace video
