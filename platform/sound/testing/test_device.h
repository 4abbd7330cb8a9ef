// A device that tests let fail.
#pragma once

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
#include <thread>

#include "platform/sound/pcm_device.h"

namespace sound {

// Plays on another device, silence for example, and hands on what that one does
// until a test says otherwise. Any thread may change what it does, also while it
// plays.
//
//   auto device = std::make_shared<TestDevice>(std::make_shared<SilentDevice>());
//   SetDefaultPcmDevice(device);
//   device->error = kDeviceLost;   // vanishes
//   device->error = S_OK;          // is back, for those who open it anew
class TestDevice : public PcmDevice {
 public:
  explicit TestDevice(std::shared_ptr<PcmDevice> inner, std::wstring name = L"Test device")
      : inner_(std::move(inner)), name_(std::move(name)) {}

  std::atomic<HRESULT> error{S_OK};
  std::atomic<bool> stalled{false};  // it takes nothing more
  std::atomic<bool> serves_one_stream{false};
  std::atomic<bool> refuses_all{false};
  std::atomic<bool> refuses_plain_formats{false};  // those that aren't extensible
  std::atomic<bool> has_hardware_buffers{true};
  std::atomic<int> most_channels{8};
  // It stalls when it has taken so many frames of sound more.
  std::atomic<int64_t> frames_left{INT64_MAX};

  // How often it has told an output of room.
  std::atomic<int> turns{0};

  // A rate or a count of channels of 0 stands for any. An empty list takes all again.
  void TakeOnly(std::vector<PcmFormat> formats) {
    std::lock_guard hold(mutex_);
    formats_ = std::move(formats);
  }

  std::wstring name() const override { return name_; }
  int channels() const override { return most_channels; }
  bool Accepts(const PcmFormat& format, bool extensible, bool hardware) const override {
    return !refuses_all && Takes(format) && (extensible || !refuses_plain_formats) &&
           (!hardware || has_hardware_buffers);
  }
  std::unique_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result) override {
    *result = error;
    if (serves_one_stream && *outputs_ > 0) *result = kDeviceBusy;
    if (FAILED(*result)) return nullptr;
    std::unique_ptr<PcmOutput> output = inner_->Open(format, result);
    if (!output) return nullptr;
    return std::make_unique<Output>(this, std::move(output));
  }

 private:
  bool Takes(const PcmFormat& format) const {
    std::lock_guard hold(mutex_);
    return formats_.empty() || std::ranges::any_of(formats_, [&](PcmFormat taken) {
             if (taken.sample_rate == 0) taken.sample_rate = format.sample_rate;
             if (taken.channels == 0) taken.channels = format.channels;
             return taken == format;
           });
  }

  class Output : public PcmOutput {
   public:
    Output(TestDevice* device, std::unique_ptr<PcmOutput> inner)
        : device_(device), inner_(std::move(inner)) {
      ++*outputs_;
    }
    ~Output() override { --*outputs_; }

    HRESULT WaitForRoom(int* frames) override {
      // What was open when the device went doesn't come back with it.
      if (FAILED(device_->error)) error_ = device_->error;
      if (FAILED(error_)) return error_;
      if (!device_->stalled && device_->frames_left > 0) {
        const HRESULT result = inner_->WaitForRoom(frames);
        *frames = static_cast<int>(std::min<int64_t>(*frames, device_->frames_left));
        ++device_->turns;
        return result;
      }
      *frames = 0;
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
      return S_OK;
    }
    HRESULT Play(const void* data, int frames) override {
      const HRESULT result = inner_->Play(data, frames);
      device_->frames_left -= frames;
      return result;
    }
    HRESULT PlayGap(int frames, Gap gap) override { return inner_->PlayGap(frames, gap); }
    base::TimeDelta latency() const override { return inner_->latency(); }

   private:
    TestDevice* const device_;
    const std::shared_ptr<std::atomic<int>> outputs_ = device_->outputs_;
    const std::unique_ptr<PcmOutput> inner_;
    HRESULT error_ = S_OK;
  };

  const std::shared_ptr<PcmDevice> inner_;
  const std::wstring name_;
  mutable std::mutex mutex_;
  std::vector<PcmFormat> formats_;
  const std::shared_ptr<std::atomic<int>> outputs_ = std::make_shared<std::atomic<int>>(0);
};

}  // namespace sound
