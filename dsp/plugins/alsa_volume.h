#pragma once

#include <memory>
#include <string>

#include "dsp/plugins/system_volume.h"

namespace dsp {

// The simple mixer of the card that a PCM device ("default", "hw:1,0") plays
// on: "Master" is the master, "PCM" has the two channels. Null when there is no
// such card.
std::unique_ptr<SystemVolume> OpenAlsaVolume(const std::string& device);

}  // namespace dsp
