// ALSA's playback devices.
#pragma once

#include "platform/sound/pcm_device.h"

namespace sound {

// `id` is ALSA's name of the device, such as "default" or "plughw:0,0".
std::shared_ptr<PcmDevice> NewAlsaDevice(const std::string& id, const std::wstring& name);

// One for each output of each card.
std::vector<std::shared_ptr<PcmDevice>> FurtherAlsaDevices();

}  // namespace sound
