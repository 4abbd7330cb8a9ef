// ALSA's capture devices. They run at 48,000 Hz.
#pragma once

#include "platform/sound/capture/microphone.h"

namespace sound {

// `id` is ALSA's name of the device. It is present while it opens, or is busy.
std::shared_ptr<Microphone> NewAlsaMicrophone(const std::string& id, const std::wstring& detail);

// One for each card that is there: the input that several programs can share.
std::vector<std::shared_ptr<Microphone>> AlsaCardMicrophones();

}  // namespace sound
