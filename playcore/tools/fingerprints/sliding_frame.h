// Cuts a stream of samples into overlapping frames, however it arrives.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

namespace playcore {

// A frame of `kSize` samples begins every `kHop` samples.
template <int kSize, int kHop>
class SlidingFrame {
 public:
  using Frame = std::array<int16_t, kSize>;

  // Calls `use` with each frame that these samples complete.
  template <class Use>
  void Append(std::span<const int16_t> samples, Use use) {
    while (!samples.empty()) {
      const size_t taken = std::min(samples.size(), kSize - filled_);
      std::copy_n(samples.begin(), taken, frame_.begin() + filled_);
      samples = samples.subspan(taken);
      filled_ += taken;
      if (filled_ < kSize) return;
      use(frame_);
      std::shift_left(frame_.begin(), frame_.end(), kHop);
      filled_ -= kHop;
    }
  }

  void Clear() { filled_ = 0; }

 private:
  Frame frame_{};
  size_t filled_ = 0;
};

}  // namespace playcore
