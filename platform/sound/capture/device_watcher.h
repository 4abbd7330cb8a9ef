// Notices when the outputs and microphones of an AudioDeviceModule come and go.
#pragma once

#include <functional>
#include <set>
#include <string>
#include <thread>

#include "platform/base/waitable_event.h"
#include "platform/sound/capture/microphone.h"

namespace sound {

// It looks once a second, on a thread of its own.
class DeviceWatcher {
 public:
  using Listener = std::function<void(const std::wstring& name, bool present)>;

  // `listener` hears of every change from now on, on that thread.
  explicit DeviceWatcher(Listener listener);
  // No call is under way after it.
  ~DeviceWatcher();

 private:
  std::set<std::wstring> PresentNames() const;
  void Watch(std::set<std::wstring> known);

  const Listener listener_;
  const MicrophoneList microphones_;
  base::WaitableEvent closing_{true, false};
  std::thread thread_;
};

}  // namespace sound
