// The blocks that recorders copy, and their way to a recording's sample rate.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/graph/media_time.h"
#include "playcore/common/samples/stream_resampler.h"

namespace playcore {

// Interleaved 16-bit stereo.
struct StereoBlock {
  static constexpr int kChannels = 2;
  static constexpr int kBits = 16;
  static constexpr int kFrameBytes = 4;

  // Null for no frames, and for any other format.
  static std::shared_ptr<StereoBlock> Copy(const void* pcm, int frames, int bytes_per_sample,
                                           int channels, int sample_rate);

  int frames() const { return static_cast<int>(samples.size() / kChannels); }
  // So much of its beginning, in 100 ns.
  void DropFirst(int64_t duration) {
    const int64_t rounded_up = (duration * sample_rate + kUnitsPerSecond - 1) / kUnitsPerSecond;
    const int64_t count = std::min<int64_t>(rounded_up, frames());
    samples.erase(samples.begin(), samples.begin() + count * kChannels);
  }

  std::vector<int16_t> samples;
  int sample_rate;
};

// For one stream, on one thread.
class BlockResampler {
 public:
  explicit BlockResampler(int output_rate) : output_rate_(output_rate) {}

  // The samples at the output rate, valid until the next call while the block lives.
  // A block that can't be converted stays as it is.
  std::span<const int16_t> Convert(const StereoBlock& block);
  // What comes next doesn't belong to what came before.
  void Reset() { resampler_.reset(); }

 private:
  const int output_rate_;
  std::optional<StreamResampler> resampler_;  // made when the rates first differ
  GrowingBuffer<int16_t> output_;
};

}  // namespace playcore
