// A short tune for whoever has no file at hand.
#pragma once

#include "platform/base/files.h"

// A WAVE file that exists in memory only: 2.7 seconds, again and again. Invalid
// when the system has none.
base::ScopedFD MakeTune(int times = 1);
