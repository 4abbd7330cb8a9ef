// The thread that feeds an endpoint's output, for audio clients and ASIO drivers.
#pragma once

#include <atomic>
#include <functional>
#include <thread>

#include "platform/sound/pcm_device.h"

namespace sound {

class DeviceThread {
 public:
  // `feed` is called each time that the output has room, with the frames that fit. `lost`
  // is the last call when the device is gone or `feed` has failed.
  DeviceThread(PcmOutput* output, std::function<HRESULT(int room)> feed,
               std::function<void()> lost);
  // No call is under way after it.
  ~DeviceThread();

 private:
  void Run();

  PcmOutput* const output_;
  const std::function<HRESULT(int)> feed_;
  const std::function<void()> lost_;
  std::atomic<bool> closing_{false};
  std::thread thread_;
};

}  // namespace sound
