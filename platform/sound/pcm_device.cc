#include "platform/sound/pcm_device.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "platform/base/file_path.h"
#include "platform/base/settings.h"
#include "platform/sound/alsa_device.h"
#include "platform/sound/silent_device.h"
#include "platform/sound/wav_file_device.h"

namespace sound {
namespace {

std::shared_ptr<PcmDevice> ConfiguredDevice(const std::string& setting) {
  const std::string kind = setting.substr(0, setting.find(':'));
  const std::string argument = kind.size() < setting.size() ? setting.substr(kind.size() + 1) : "";
  if (kind == "null") return std::make_shared<SilentDevice>();
  if (kind == "file") return std::make_shared<WavFileDevice>(base::FilePath::FromUTF8(argument));
  if (kind == "alsa") return NewAlsaDevice(argument.empty() ? "default" : argument, L"ALSA");
  return NewAlsaOrSilentDevice();
}

std::atomic<void (*)()> busy_device_handler{nullptr};

struct Devices {
  std::mutex mutex;
  const std::string setting = base::GetSetting("SOUND", "");
  const std::shared_ptr<PcmDevice> configured = ConfiguredDevice(setting);
  std::shared_ptr<PcmDevice> replacement;
  std::vector<std::shared_ptr<PcmDevice>> added;
};

Devices& AllDevices() {
  // Never destroyed: streams may play until the very end.
  static Devices* const devices = new Devices;
  return *devices;
}

}  // namespace

std::unique_ptr<PcmOutput> OpenOutput(PcmDevice* device, const PcmFormat& format, HRESULT* result) {
  std::unique_ptr<PcmOutput> output = device->Open(format, result);
  auto* make_room = busy_device_handler.load();
  if (output || *result != kDeviceBusy || !make_room) return output;
  make_room();
  return device->Open(format, result);
}

void SetBusyDeviceHandler(void (*make_room)()) { busy_device_handler = make_room; }

std::shared_ptr<PcmDevice> DefaultPcmDevice() {
  Devices& devices = AllDevices();
  std::lock_guard hold(devices.mutex);
  return devices.replacement ? devices.replacement : devices.configured;
}

std::vector<std::shared_ptr<PcmDevice>> FurtherPcmDevices() {
  Devices& devices = AllDevices();
  std::vector<std::shared_ptr<PcmDevice>> all;
  if (devices.setting.empty() || devices.setting.starts_with("alsa")) all = FurtherAlsaDevices();
  std::lock_guard hold(devices.mutex);
  all.insert(all.end(), devices.added.begin(), devices.added.end());
  return all;
}

void SetDefaultPcmDevice(std::shared_ptr<PcmDevice> device) {
  Devices& devices = AllDevices();
  std::lock_guard hold(devices.mutex);
  devices.replacement = std::move(device);
}

std::shared_ptr<void> AddPcmDevice(std::shared_ptr<PcmDevice> device) {
  Devices& devices = AllDevices();
  std::lock_guard hold(devices.mutex);
  devices.added.push_back(device);
  return std::shared_ptr<void>(device.get(), [device](void*) {
    Devices& devices = AllDevices();
    std::lock_guard hold(devices.mutex);
    std::erase(devices.added, device);
  });
}

}  // namespace sound
