// What all devices of a library share, and where tests make them fail.
#pragma once

#include <atomic>

#include "platform/video/direct3d/direct3d_types.h"

namespace video {

// Any thread may change it at any time.
struct GraphicsCard {
  static GraphicsCard& Get();

  // All devices that exist fail from now on: D3DERR_DEVICELOST, D3DERR_DEVICEHUNG or
  // D3DERR_DEVICEREMOVED. Those that are made afterwards work.
  void FailDevices(HRESULT how) {
    last_failure = how;
    ++failures;
  }

  std::atomic<int> surfaces_left{INT32_MAX};  // until allocations fail
  std::atomic<bool> needs_power_of_two_textures{false};
  std::atomic<int> largest_monitor_side{kLargestSide};
  std::atomic<UINT> adapters{1};  // each has one monitor, the first and the second
  std::atomic<HWND> window_on_second_monitor{nullptr};
  std::atomic<int> devices_made{0};

  std::atomic<HRESULT> last_failure{S_OK};
  std::atomic<int> failures{0};
};

// Whether one device still works. Its surfaces have copies.
class DeviceHealth {
 public:
  // S_OK, or how it has failed.
  HRESULT state() const {
    const GraphicsCard& card = GraphicsCard::Get();
    return card.failures == failures_before_ ? S_OK : card.last_failure.load();
  }

 private:
  int failures_before_ = GraphicsCard::Get().failures;
};

// Of every monitor: it has the screen's size.
D3DDISPLAYMODE DisplayMode();
D3DCAPS9 Capabilities();

}  // namespace video
