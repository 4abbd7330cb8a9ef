/*
 * Compares the names of the present outputs and microphones with those of the round before, about
 * once a second, and tells the listener on its own thread which have gone and then which have
 * come.
 */
#include "platform/sound/capture/device_watcher.h"

#include <utility>

#include "platform/base/thread.h"
#include "platform/sound/capture/audio_device_module.h"

namespace sound {

// The first names are collected before the thread starts, so devices already there are not
// reported.
DeviceWatcher::DeviceWatcher(Listener listener)
    : listener_(std::move(listener)), thread_(&DeviceWatcher::Watch, this, PresentNames()) {}

DeviceWatcher::~DeviceWatcher() {
  closing_.Signal();
  thread_.join();
}

// Devices that share a name count as one.
std::set<std::wstring> DeviceWatcher::PresentNames() const {
  std::set<std::wstring> names;
  for (const auto& output : PlayoutDevices()) names.insert(output->name());
  for (const auto& microphone : microphones_.GetPresent()) names.insert(microphone->name());
  return names;
}

void DeviceWatcher::Watch(std::set<std::wstring> known) {
  base::SetCurrentThreadName("Device watcher");
  while (!closing_.TimedWait(base::TimeDelta::FromSeconds(1))) {
    const std::set<std::wstring> before = std::exchange(known, PresentNames());
    for (const std::wstring& name : before) {
      if (!known.contains(name)) listener_(name, false);
    }
    for (const std::wstring& name : known) {
      if (!before.contains(name)) listener_(name, true);
    }
  }
}

}  // namespace sound
