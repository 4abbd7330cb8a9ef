// Endpoints: the outputs that one stream can have for itself, and play on bit for bit.
#pragma once

#include <atomic>

#include "platform/sound/pcm_device.h"

namespace sound {

// Lives as long as the process. Any thread may call it.
class Endpoint {
 public:
  // For tests: how the audio clients that are made from now on behave.
  struct ClientQuirks {
    std::atomic<bool> refuses_events{false};
    std::atomic<int> alignment{1};  // a buffer's frames are a multiple of it
    std::atomic<int> least_frames{0};
  };

  Endpoint(std::shared_ptr<PcmDevice> device, std::wstring name)
      : device_(std::move(device)), name_(std::move(name)) {}

  // No two endpoints have the same.
  const std::wstring& name() const { return name_; }
  const PcmDevice* device() const { return device_.get(); }
  // Whether the last GetEndpoints has found it.
  bool is_present() const { return present_; }
  void set_present(bool present) { present_ = present; }

  // As it is, without conversion.
  bool Takes(const PcmFormat& format) const {
    return device_->Accepts(format, /*extensible=*/true, /*hardware=*/false);
  }
  // Null with kDeviceBusy while another output of it lives, and with the device's failures.
  std::shared_ptr<PcmOutput> Open(const PcmFormat& format, HRESULT* result);

  ClientQuirks quirks;

 private:
  const std::shared_ptr<PcmDevice> device_;
  const std::wstring name_;
  std::atomic<bool> present_{true};
  std::atomic<bool> open_{false};
};

// The device that ZENMO_SOUND names outright, then with ALSA each output of each card,
// then the devices that tests have added. ALSA's "default" is a mixer, and none of them.
//
// Each call looks again. The list only grows: an endpoint keeps its index while it is
// gone, so an unplugged card never hands its place to the next one.
std::vector<Endpoint*> GetEndpoints();

}  // namespace sound
