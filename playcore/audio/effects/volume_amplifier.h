// Makes sound louder than it is: volumes above 100.
#pragma once

#include <atomic>
#include <cstdint>

#include "playcore/audio/asp.h"
#include "playcore/common/growing_buffer.h"

namespace playcore {

class VolumeAmplifier : public ASP {
 public:
  // Any thread. 100 leaves the sound alone, 200 is about 12 dB.
  void SetLevel(int level) { level_.store(level, std::memory_order_relaxed); }

  int Process(void* data, int* bytes, int sample_rate, int channels, int bits_per_sample) override;
  void Reset() override {}
  Kind GetKind() const override { return kVolumeAmplifier; }

 private:
  std::atomic<int> level_{100};
  GrowingBuffer<int32_t> samples_;
};

}  // namespace playcore
