// The buffers of an endpoint's ASIO driver, and their way to the device.
#pragma once

#include <mutex>
#include <optional>

#include "platform/sound/asio/asio_driver.h"
#include "platform/sound/endpoints/device_thread.h"

namespace sound {

// Switches buffers whenever the device has room, and interleaves what the host has filled
// in. One thread at a time uses it.
class DriverStream {
 public:
  // The first `outputs` of the format's channels have buffers, of `frames` each.
  DriverStream(std::shared_ptr<PcmOutput> output, const PcmFormat& format, int outputs, int frames,
               const ASIOCallbacks* callbacks);

  BYTE* buffer(int output, int half) {
    return &buffers_[size_t{1} * (half * outputs_ + output) * frames_ * sample_bytes_];
  }

  // False when the device is lost.
  bool Start();
  // No buffer switch is under way after it. The device plays the rest of the last buffer,
  // then silence.
  void Stop();
  base::TimeDelta latency() const { return base::TimeDelta::FromMicroseconds(latency_us_); }

 private:
  HRESULT Feed(int room);
  // False while stopped.
  bool SwitchBuffers();
  void Interleave();

  const std::shared_ptr<PcmOutput> output_;
  const int frame_bytes_;
  const int sample_bytes_;
  const int outputs_;
  const int frames_;
  const ASIOCallbacks* const callbacks_;
  std::vector<BYTE> buffers_;

  // The device thread's own.
  std::vector<BYTE> interleaved_;
  int unplayed_ = 0;  // frames at its end
  int half_ = 0;

  std::mutex switching_;
  bool running_ = false;
  std::atomic<bool> lost_{false};
  std::atomic<int64_t> latency_us_{0};
  std::optional<DeviceThread> thread_;  // from the first start
};

}  // namespace sound
