// ALSA's playback devices.
#pragma once

#include "platform/sound/pcm_device.h"

namespace sound {

// The name of the same device with ALSA's converter before it: a card's own takes few formats.
std::string ConvertingAlsaId(const std::string& id);

// `id` is ALSA's name of the device, such as "default" or "plughw:0,0".
std::shared_ptr<PcmDevice> NewAlsaDevice(const std::string& id, const std::wstring& name);

// ALSA's default device. Until it has been there once silence takes its place, with
// one warning in the log; after that its absence is a loss.
std::shared_ptr<PcmDevice> NewAlsaOrSilentDevice();

// One for each card: the device on which several streams can play at once.
std::vector<std::shared_ptr<PcmDevice>> FurtherAlsaDevices();

// For each card the device that streams can share. `direction` is "Output" or "Input".
struct SharedAlsaDevice {
  std::string id;
  std::wstring name;
};
std::vector<SharedAlsaDevice> ListSharedAlsaDevices(const std::string& direction);

}  // namespace sound
