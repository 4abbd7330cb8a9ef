/*
 * Chooses the process's sound devices from a setting, and opens outputs on them. The setting is
 * parsed once, on first use, and stays constant; a replacement for the default device and a list
 * of added devices can change later, under a mutex. Opening goes through a helper that, when a
 * device is busy, asks a registered handler to make room and tries again.
 */
#include "platform/sound/pcm_device.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "platform/base/at_exit.h"
#include "platform/base/file_path.h"
#include "platform/base/settings.h"
#include "platform/sound/alsa/alsa_device.h"
#include "platform/sound/silent_device.h"
#include "platform/sound/wav_file_device.h"

namespace sound {
namespace {

SoundSetting ParseSetting(const std::string& setting) {
  // Only the first colon divides: "alsa:hw:1" is the kind "alsa" with the argument "hw:1". Without
  // a colon the whole text is the kind, and the argument is empty.
  const std::string kind = setting.substr(0, setting.find(':'));
  const std::string argument = kind.size() < setting.size() ? setting.substr(kind.size() + 1) : "";
  if (kind == "null") return {std::make_shared<SilentDevice>(), false, ""};
  if (kind == "file") {
    return {std::make_shared<WavFileDevice>(base::FilePath::FromUTF8(argument)), false, ""};
  }
  if (kind == "alsa") {
    // The id is returned as it was given, so a missing argument stays empty there although
    // "default" is what gets opened.
    return {NewAlsaDevice(argument.empty() ? "default" : argument, L"ALSA"), true, argument};
  }
  // Kinds that match none of the above end up here as well.
  return {NewAlsaOrSilentDevice(), true, ""};
}

std::atomic<void (*)()> busy_device_handler{nullptr};

struct Devices {
  std::mutex mutex;
  // Constant from construction on, so it is read without the mutex, and GetSoundSetting can return
  // a reference.
  const SoundSetting setting = ParseSetting(base::GetSetting("SOUND", ""));
  std::shared_ptr<PcmDevice> replacement;
  std::vector<std::shared_ptr<PcmDevice>> added;
};

Devices& AllDevices() {
  static Devices* const devices = base::DeleteLast(new Devices);
  return *devices;
}

}  // namespace

std::unique_ptr<PcmOutput> OpenOutput(PcmDevice* device, const PcmFormat& format, HRESULT* result) {
  std::unique_ptr<PcmOutput> output = device->Open(format, result);
  // One retry at most, and only for a busy device with a handler to ask. The second attempt
  // overwrites the result of the first.
  if (output || *result != kDeviceBusy || !MakeRoomOnDevices()) return output;
  return device->Open(format, result);
}

void SetBusyDeviceHandler(void (*make_room)()) { busy_device_handler = make_room; }

bool MakeRoomOnDevices() {
  auto* make_room = busy_device_handler.load();
  if (make_room) make_room();
  // True means that a handler was called, not that it has freed anything.
  return make_room != nullptr;
}

std::shared_ptr<PcmDevice> DefaultPcmDevice() {
  Devices& devices = AllDevices();
  std::lock_guard hold(devices.mutex);
  return devices.replacement ? devices.replacement : devices.setting.device;
}

std::vector<std::shared_ptr<PcmDevice>> FurtherPcmDevices() {
  Devices& devices = AllDevices();
  std::vector<std::shared_ptr<PcmDevice>> all;
  // Done before the mutex is taken, so that listing ALSA's devices doesn't hold up the other
  // callers.
  if (devices.setting.uses_alsa) all = FurtherAlsaDevices();
  std::lock_guard hold(devices.mutex);
  all.insert(all.end(), devices.added.begin(), devices.added.end());
  return all;
}

const SoundSetting& GetSoundSetting() { return AllDevices().setting; }

void SetDefaultPcmDevice(std::shared_ptr<PcmDevice> device) {
  Devices& devices = AllDevices();
  std::lock_guard hold(devices.mutex);
  devices.replacement = std::move(device);
}

std::shared_ptr<void> AddPcmDevice(std::shared_ptr<PcmDevice> device) {
  Devices& devices = AllDevices();
  std::lock_guard hold(devices.mutex);
  devices.added.push_back(device);
  // The handle owns nothing but the entry: when its last copy goes, the deleter takes the device
  // off the list. The deleter's own reference keeps the device alive until then.
  return std::shared_ptr<void>(device.get(), [device](void*) {
    Devices& devices = AllDevices();
    std::lock_guard hold(devices.mutex);
    std::erase(devices.added, device);
  });
}

std::vector<std::shared_ptr<PcmDevice>> AddedPcmDevices() {
  Devices& devices = AllDevices();
  std::lock_guard hold(devices.mutex);
  // A copy, made under the mutex, so the caller can walk it while devices come and go.
  return devices.added;
}

}  // namespace sound
