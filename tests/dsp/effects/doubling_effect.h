// A Winamp DSP effect that plays every frame twice, for tests.
#pragma once

#include "dsp/include/winamp_dsp_interface.h"

struct DoublingEffect {
  const char* description = "Nullsoft Doubling";
  bool throws = false;  // instead of making sound

  int running = 0;         // modules
  void* parent = nullptr;  // of its window
};

// Exported as `GetDoublingEffect`: the one state of the library.
using GetDoublingEffectFunction = DoublingEffect*();
