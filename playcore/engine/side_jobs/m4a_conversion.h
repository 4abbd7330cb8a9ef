// One file on its way to M4A:
//
//   MediaInfoExtractor -> [the host's effects] -> the M4A encoder
#pragma once

#include <atomic>
#include <span>

#include "platform/base/file_path.h"
#include "platform/base/ref_counted.h"
#include "playcore/include/m4a_convert.h"
#include "playcore/include/play_info.h"

namespace playcore {

class Encoder;
class MediaInfoExtractor;

// How other threads stop a conversion. The first reason counts.
class ConversionStop : public base::RefCountedThreadSafe<ConversionStop> {
 public:
  enum class Reason { kNone, kCancelled, kReplaced };

  void Request(Reason reason) {
    Reason none = Reason::kNone;
    reason_.compare_exchange_strong(none, reason);
  }
  Reason reason() const { return reason_; }
  bool is_requested() const { return reason_ != Reason::kNone; }

 private:
  std::atomic<Reason> reason_{Reason::kNone};
};

struct M4aConversion {
  // Converts on the calling thread, closes the files, and tells the sink of the end.
  void Run() const;

  base::FilePath source;
  base::FilePath destination;
  scoped_refptr<IExternalDSPSet> effects;  // may be null
  scoped_refptr<IM4aConvertSink> sink;     // may be null
  scoped_refptr<ConversionStop> stop;

 private:
  bool Convert() const;
  bool Encode(MediaInfoExtractor* decoder, const PlayInfo& format) const;
  // Of the `bytes` at the start of `buffer`, which it changes. Answers how many came out of
  // the effects and were written, at most `most`; negative is a failure.
  int WriteBlock(Encoder* encoder, const PlayInfo& format, std::span<uint8_t> buffer, int bytes,
                 int64_t most = INT32_MAX) const;
  // The bytes that still wait in the effects.
  bool WriteRest(Encoder* encoder, const PlayInfo& format, std::span<uint8_t> buffer,
                 int64_t waiting) const;
};

}  // namespace playcore
