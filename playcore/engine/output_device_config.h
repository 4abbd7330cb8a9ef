// The host's choice of outputs, for all players of the process.
#pragma once

#include <atomic>
#include <string>
#include <string_view>

namespace playcore {

// Any thread. Graphs that are built later follow the choice.
class OutputDeviceConfig {
 public:
  static OutputDeviceConfig* GetInstance();

  // By its exact name in AudioOutputDeviceList. False, and the old choice stays,
  // when there is none.
  bool SelectDeviceByName(std::wstring_view name);
  std::wstring GetSelectedDeviceName() const;

  // An index into the list.
  int selected_audio_device() const { return selected_audio_device_; }

 private:
  std::atomic<int> selected_audio_device_{0};
};

}  // namespace playcore
