// ALSA's simple mixer: the controls of a card.
#pragma once

#include <memory>
#include <string>

#include "platform/sound/alsa/quiet_alsa.h"

namespace sound {

using AlsaMixer = std::shared_ptr<snd_mixer_t>;

// Of the card that a PCM device ("default", "plughw:1,0") plays on. Null without such a card.
inline AlsaMixer OpenAlsaMixer(const std::string& device) {
  const size_t colon = device.find(':');
  const std::string card =
      colon == device.npos ? device : "hw" + device.substr(colon, device.find(',') - colon);

  const QuietAlsa quiet;
  snd_mixer_t* opened = nullptr;
  if (snd_mixer_open(&opened, 0) < 0) return nullptr;
  const AlsaMixer mixer(opened, &snd_mixer_close);
  if (snd_mixer_attach(opened, card.c_str()) < 0 ||
      snd_mixer_selem_register(opened, nullptr, nullptr) < 0 || snd_mixer_load(opened) < 0) {
    return nullptr;
  }
  return mixer;
}

}  // namespace sound
