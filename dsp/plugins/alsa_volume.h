#pragma once

#include <optional>
#include <string>

#include "dsp/plugins/system_volume.h"

namespace dsp {

// The simple mixer of the card that a PCM device ("default", "hw:1,0") plays
// on: "Master" is the master, "PCM" the wave output. Nothing when there is no
// such card.
std::optional<SystemVolume> OpenAlsaVolume(const std::string& device);

}  // namespace dsp
