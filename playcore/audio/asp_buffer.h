// What has been processed but not yet shown: up to four seconds of sound, and
// the stream time at which it is heard.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/base/lock.h"
#include "playcore/audio/ring_buffer.h"
#include "playcore/common/growing_buffer.h"

namespace playcore {

// The streaming thread writes, the spectrum's thread reads.
class ASPBuffer {
 public:
  // The interleaved samples of one spectrum: about a twentieth of a second.
  struct Frame {
    GrowingBuffer<char> samples;
    int length = 0;  // of each channel, in samples; a power of two
    int channels = 0;
    int bits_per_sample = 0;
  };

  // Interleaved samples. The first ones after a Reset tell the time, in 100 ns.
  // Another format empties the buffer, and what doesn't fit is dropped.
  void Write(const void* data, int frames, int channels, int bits_per_sample, int sample_rate,
             int64_t start_time);
  void Reset();

  // The stream time at which the last sample of the next frame is heard;
  // nothing until the whole frame has been written.
  std::optional<int64_t> NextFrameTime() const;
  // False when there is no whole frame.
  bool Read(Frame* out);

 private:
  int SampleFrameSize() const { return bits_per_sample_ / 8 * channels_; }
  bool HoldsFrame() const;

  mutable base::Lock lock_;
  zenmo::RingBuffer ring_{0};
  int channels_ = 0;
  int bits_per_sample_ = 0;
  int sample_rate_ = 0;
  std::optional<int64_t> start_time_;
  int64_t frames_read_ = 0;  // since then
};

}  // namespace playcore
