// A device whose sound tests read from memory.
#pragma once

#include <condition_variable>
#include <mutex>
#include <string>

#include "platform/sound/silent_device.h"

namespace sound {

// Keeps real time. It holds the frames that were played, without the gaps between them.
// It must outlive its outputs.
class MemoryDevice : public PcmDevice {
 public:
  std::wstring name() const override { return L"Memory"; }
  std::unique_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result) override {
    std::lock_guard hold(mutex_);
    format_ = format;
    *result = S_OK;
    return std::make_unique<Output>(this, format);
  }

  // Of the last open.
  PcmFormat format() const {
    std::lock_guard hold(mutex_);
    return format_;
  }
  std::string played() const {
    std::lock_guard hold(mutex_);
    return played_;
  }
  void Forget() {
    std::lock_guard hold(mutex_);
    played_.clear();
  }
  // For so many bytes more than it has now. False when they haven't come in 20 seconds.
  bool WaitForMore(size_t bytes) const {
    std::unique_lock hold(mutex_);
    const size_t size = played_.size() + bytes;
    return grown_.wait_for(hold, std::chrono::seconds(20), [&] { return played_.size() >= size; });
  }

 private:
  class Output : public SilentOutput {
   public:
    Output(MemoryDevice* device, const PcmFormat& format) : SilentOutput(format), device_(device) {}

    HRESULT Play(const void* data, int frames) override {
      std::lock_guard hold(device_->mutex_);
      device_->played_.append(static_cast<const char*>(data), frames * format_.frame_bytes());
      device_->grown_.notify_all();
      return SilentOutput::Play(data, frames);
    }

   private:
    MemoryDevice* const device_;
  };

  mutable std::mutex mutex_;
  mutable std::condition_variable grown_;
  PcmFormat format_;
  std::string played_;
};

}  // namespace sound
