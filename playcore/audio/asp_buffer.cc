#include "playcore/audio/asp_buffer.h"

#include <algorithm>
#include <cstring>

#include "platform/graph/interfaces.h"

namespace playcore {

constexpr int kSeconds = 4;

int SpectrumFrameLength(int sample_rate) {
  const int n = sample_rate / 11025;
  if (n == 0) return 256;
  if (n == 1) return 2048;
  if (n < 4) return 1024;
  if (n < 8) return 2048;
  if (n < 16) return 4096;
  if (n < 32) return 8192;
  return 16384;
}

void ASPBuffer::Write(const void* data, int frames, int channels, int bits_per_sample,
                      int sample_rate, int64_t start_time) {
  base::AutoLock hold(lock_);
  if (channels != static_cast<int>(rings_.size()) || bits_per_sample != bits_per_sample_ ||
      sample_rate != sample_rate_) {
    Configure(channels, bits_per_sample, sample_rate);
  }
  if (!start_time_) start_time_ = start_time;

  const int sample_size = bits_per_sample / 8;
  char* samples = channel_samples_.Reserve(frames * sample_size);
  const char* first = static_cast<const char*>(data);
  for (zenmo::RingBuffer& ring : rings_) {
    const char* from = first;
    for (int i = 0; i < frames; ++i, from += channels * sample_size) {
      std::memcpy(samples + i * sample_size, from, sample_size);
    }
    ring.Write(samples, std::min(frames, ring.Free() / sample_size) * sample_size);
    first += sample_size;
  }
}

void ASPBuffer::Configure(int channels, int bits_per_sample, int sample_rate) {
  Reset();
  bits_per_sample_ = bits_per_sample;
  sample_rate_ = sample_rate;
  rings_.clear();
  for (int i = 0; i < channels; ++i) {
    rings_.emplace_back(bits_per_sample / 8 * sample_rate * kSeconds);
  }
}

void ASPBuffer::Reset() {
  base::AutoLock hold(lock_);
  for (zenmo::RingBuffer& ring : rings_) ring.Reset();
  start_time_.reset();
  frames_read_ = 0;
}

bool ASPBuffer::HoldsFrame() const {
  return !rings_.empty() && rings_.front().Used() >= SpectrumFrameLength(sample_rate_) *
                                                         (bits_per_sample_ / 8);
}

std::optional<int64_t> ASPBuffer::NextFrameTime() const {
  base::AutoLock hold(lock_);
  if (!HoldsFrame() || !start_time_) return std::nullopt;
  const int64_t frames = frames_read_ + SpectrumFrameLength(sample_rate_);
  return *start_time_ + frames * kUnitsPerSecond / sample_rate_;
}

bool ASPBuffer::Read(Frame* out) {
  base::AutoLock hold(lock_);
  if (!HoldsFrame()) return false;
  out->length = SpectrumFrameLength(sample_rate_);
  out->channels = static_cast<int>(rings_.size());
  out->bits_per_sample = bits_per_sample_;
  const int size = out->length * (bits_per_sample_ / 8);
  char* samples = out->samples.Reserve(size * rings_.size());
  for (zenmo::RingBuffer& ring : rings_) {
    ring.Read(samples, size);
    samples += size;
  }
  frames_read_ += out->length;
  return true;
}

}  // namespace playcore
