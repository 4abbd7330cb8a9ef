/*
 * Finds the mixer lines that can be muted, either on the card that the sound setting leads to or
 * in a list that SetMixerLines has put in its place. The replacement goes before the setting and
 * is guarded by a lock.
 */
#include "platform/sound/capture/mixer_lines.h"

#include <mutex>

#include "platform/base/encodings.h"
#include "platform/sound/alsa/alsa_mixer.h"
#include "platform/sound/pcm_device.h"

namespace sound {
namespace {

std::mutex replacement_lock;
MixerLines* replacement = nullptr;  // owned; no destructor may run while a singer is live

}  // namespace

std::optional<MixerLines> OpenMixerLines() {
  {
    std::lock_guard hold(replacement_lock);
    // The caller gets a copy, which outlives a later SetMixerLines. The pointer is tested and not
    // the list, so an empty list still replaces the machine's.
    if (replacement) return *replacement;
  }
  const SoundSetting& setting = GetSoundSetting();
  if (!setting.uses_alsa) return std::nullopt;
  return OpenAlsaMixerLines(setting.alsa_id.empty() ? "default" : setting.alsa_id);
}

std::optional<MixerLines> OpenAlsaMixerLines(const std::string& device) {
  const AlsaMixer mixer = OpenAlsaMixer(device);
  if (!mixer) return std::nullopt;
  MixerLines lines;
  for (snd_mixer_elem_t* element = snd_mixer_first_elem(mixer.get()); element;
       element = snd_mixer_elem_next(element)) {
    if (!snd_mixer_selem_has_playback_switch(element)) continue;
    // The element belongs to the mixer, so each line keeps the mixer open through its captured
    // handle. A playback switch that is on lets sound through, hence the negation.
    auto set_mute = [mixer, element](bool mute) {
      const QuietAlsa quiet;
      snd_mixer_selem_set_playback_switch_all(element, !mute);
    };
    lines.push_back({base::UTF8ToWide(snd_mixer_selem_get_name(element)), set_mute});
  }
  return lines;
}

void SetMixerLines(std::optional<MixerLines> lines) {
  std::lock_guard hold(replacement_lock);
  delete replacement;
  replacement = lines ? new MixerLines(std::move(*lines)) : nullptr;
}

}  // namespace sound
