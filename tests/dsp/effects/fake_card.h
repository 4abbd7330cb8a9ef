// An ALSA control plug-in, type "fake": the mixer of a card that has one stereo slider.
#pragma once

#include <array>

struct FakeCard {
  const char* name = "Master";
  std::array<long, 2> steps = {};  // 0 to 100, half a decibel each
  bool on = true;
  bool tells_levels = true;
};

// Exported as `GetFakeCard`.
using GetFakeCardFunction = FakeCard*();
