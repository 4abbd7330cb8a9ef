/*
 * Queues processed samples in a ring and hands them out in frames whose length follows the sample
 * rate. Write notes the time of the first samples and Read counts what it takes out; from both,
 * NextFrameTime works out when the next frame ends. One lock guards all of this.
 */
#include "playcore/audio/asp_buffer.h"

#include <algorithm>

#include "platform/graph/interfaces.h"

namespace playcore {
namespace {

constexpr int kSeconds = 4;
// Four seconds of 384 kHz in eight channels fit. A damaged file may tell of far more.
constexpr int64_t kLargestRing = 64 << 20;

// For example, 44100 / 11025 is 4, which gives 2048 samples, about 46 ms.
int FrameLength(int sample_rate) {
  const int n = sample_rate / 11025;
  if (n == 0) return 256;
  if (n == 1) return 2048;
  if (n < 4) return 1024;
  if (n < 8) return 2048;
  if (n < 16) return 4096;
  if (n < 32) return 8192;
  return 16384;
}

}  // namespace

void ASPBuffer::Write(const void* data, int frames, int channels, int bits_per_sample,
                      int sample_rate, int64_t start_time) {
  base::AutoLock hold(lock_);
  if (channels != channels_ || bits_per_sample != bits_per_sample_ || sample_rate != sample_rate_) {
    // Reset takes the lock that is already held here, so the lock must let its holder in again.
    Reset();
    channels_ = channels;
    bits_per_sample_ = bits_per_sample;
    sample_rate_ = sample_rate;
    const int64_t bytes = int64_t{SampleFrameSize()} * sample_rate * kSeconds;
    ring_ = zenmo::RingBuffer(static_cast<int>(std::min(bytes, kLargestRing)));
  }
  if (!start_time_) start_time_ = start_time;
  const int size = SampleFrameSize();
  // Cuts to whole sample frames, since a part of one would shift the channels of all that follows.
  // The frame size mustn't be 0.
  ring_.Write(data, std::min(frames, ring_.Free() / size) * size);
}

void ASPBuffer::Reset() {
  base::AutoLock hold(lock_);
  ring_.Reset();
  start_time_.reset();
  frames_read_ = 0;
}

bool ASPBuffer::HoldsFrame() const {
  // The start time is tested first: before the first Write the frame size is 0 and mustn't divide.
  // Callers hold the lock.
  return start_time_ && ring_.Used() / SampleFrameSize() >= FrameLength(sample_rate_);
}

std::optional<int64_t> ASPBuffer::NextFrameTime() const {
  base::AutoLock hold(lock_);
  if (!HoldsFrame()) return std::nullopt;
  // Counts from the start instead of adding up durations, so rounding doesn't pile up. At 44100 Hz
  // the first frame ends 464399 units after the start.
  const int64_t frames = frames_read_ + FrameLength(sample_rate_);
  return *start_time_ + frames * kUnitsPerSecond / sample_rate_;
}

bool ASPBuffer::Read(Frame* out) {
  base::AutoLock hold(lock_);
  if (!HoldsFrame()) return false;
  out->length = FrameLength(sample_rate_);
  out->channels = channels_;
  out->bits_per_sample = bits_per_sample_;
  const int size = out->length * SampleFrameSize();
  ring_.Read(out->samples.Reserve(size), size);
  frames_read_ += out->length;
  return true;
}

}  // namespace playcore
