// The lines of a card's mixer: the sources that the card itself can play on its output.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace sound {

struct MixerLine {
  std::wstring name;
  std::function<void(bool mute)> set_mute;
};
using MixerLines = std::vector<MixerLine>;

// The elements of ALSA's simple mixer that have a playback switch. Nothing when ZENMO_SOUND
// doesn't lead to ALSA, or to no card. The mixer is open while a line lives.
std::optional<MixerLines> OpenMixerLines();
// The same for the card that this PCM device of ALSA plays on.
std::optional<MixerLines> OpenAlsaMixerLines(const std::string& device);

// For tests: these stand in for the machine's, until nothing is set.
void SetMixerLines(std::optional<MixerLines> lines);

}  // namespace sound
