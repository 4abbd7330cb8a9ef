// A microphone that hears nothing, in real time.
#pragma once

#include <algorithm>
#include <chrono>
#include <thread>

#include "platform/sound/capture/microphone.h"

namespace sound {

// Gives frames when a device would have captured them. A reader that is late catches up,
// so a busy machine loses none.
class SilentInput : public PcmInput {
 public:
  explicit SilentInput(int sample_rate) : sample_rate_(sample_rate) {}

  int sample_rate() const override { return sample_rate_; }
  int Read(int16_t* samples, int frames) override {
    if (captured_ == 0) start_ = std::chrono::steady_clock::now();
    captured_ += frames;
    std::this_thread::sleep_until(start_ +
                                  std::chrono::microseconds(captured_ * 1'000'000 / sample_rate_));
    std::fill_n(samples, frames * kChannels, 0);
    return frames;
  }

 private:
  const int sample_rate_;
  std::chrono::steady_clock::time_point start_;
  int64_t captured_ = 0;  // frames
};

class SilentMicrophone : public Microphone {
 public:
  SilentMicrophone() : Microphone(L"null") {}

  std::unique_ptr<PcmInput> Open(int* error) override {
    return std::make_unique<SilentInput>(48000);
  }
};

}  // namespace sound
