// The steps in which sound fades: 10 %, 20 % ... 100 % of its amplitude.
#pragma once

#include "platform/win32/types.h"

namespace playcore {

// Hundredths of a decibel, as IBasicAudio has them.
inline constexpr LONG kSilence = -10000;

// The volume that comes after `current` on the way to `target`. `*interval` is
// the time in milliseconds that one level lasts; it becomes the time until the
// next step, which is never shorter than 40 ms but may skip levels instead. With
// 3 ms or less there are no steps.
LONG NextFadeLevel(LONG current, LONG target, int* interval);

}  // namespace playcore
