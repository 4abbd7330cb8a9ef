// A microphone that tests unplug.
#pragma once

#include <atomic>
#include <cerrno>

#include "platform/sound/capture/silent_microphone.h"

namespace sound {

// "Microphone (test)" hears one constant value at 48,000 Hz. It must outlive its inputs.
//
//   auto microphone = std::make_shared<TestMicrophone>(8000);
//   auto listed = AddMicrophone(microphone);
//   microphone->present = false;   // vanishes
//   microphone->present = true;    // is back, for those who open it anew
class TestMicrophone : public Microphone {
 public:
  explicit TestMicrophone(int16_t value) : Microphone(L"test"), value_(value) {}

  std::atomic<bool> present{true};

  bool IsPresent() const override { return present; }
  std::unique_ptr<PcmInput> Open(int* error) override {
    *error = ENODEV;
    return present ? std::make_unique<Input>(this) : nullptr;
  }

 private:
  class Input : public SilentInput {
   public:
    explicit Input(TestMicrophone* microphone) : SilentInput(48000), microphone_(microphone) {}

    int Read(int16_t* samples, int frames) override {
      SilentInput::Read(samples, frames);
      std::fill_n(samples, frames * kChannels, microphone_->value_);
      return microphone_->present ? frames : -1;
    }

   private:
    TestMicrophone* const microphone_;
  };

  const int16_t value_;
};

}  // namespace sound
