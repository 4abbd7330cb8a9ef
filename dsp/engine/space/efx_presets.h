// The published list of 113 reverb presets, from 0 (generic) to 112 (small
// water room).
#pragma once

#include <AL/efx-presets.h>

#include <span>

namespace dsp {

using EfxReverbProperties = EFXEAXREVERBPROPERTIES;
static_assert(sizeof(EfxReverbProperties) == 27 * 4);

std::span<const EfxReverbProperties> EfxPresets();

}  // namespace dsp
