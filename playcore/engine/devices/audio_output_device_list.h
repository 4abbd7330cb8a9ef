// The audio outputs that a host can choose from.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/graph/interfaces.h"

namespace playcore {

// Made on first use and never refreshed: a device that comes later is listed in
// the next process. Any thread may read it.
class AudioOutputDeviceList {
 public:
  struct Device {
    std::wstring name;
    std::function<scoped_refptr<IBaseFilter>()> create_renderer;
    // Driven by the player's own renderer, which has it for itself.
    bool is_native = false;
  };

  // "Default DirectSound Device" comes first.
  static const AudioOutputDeviceList* GetInstance();

  AudioOutputDeviceList();
  explicit AudioOutputDeviceList(std::vector<Device> devices) : devices_(std::move(devices)) {}

  int count() const { return static_cast<int>(devices_.size()); }
  // Both for indices below the count.
  const std::wstring& GetName(int index) const { return devices_[index].name; }
  bool IsNativeDevice(int index) const { return devices_[index].is_native; }

  // A device that can't be had is replaced by the system's default. Null when
  // there is no renderer at all.
  scoped_refptr<IBaseFilter> CreateRenderer(int index) const;

 private:
  std::vector<Device> devices_;
};

}  // namespace playcore
