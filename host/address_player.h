// Plays an address. That takes the older player, which reports to a window.
#pragma once

#include <string_view>

#include "platform/base/native_library.h"

// Prints what it hears until the song is over. False when the song couldn't be played, or
// not to its end.
bool PlayAddress(const base::ScopedNativeLibrary& playcore, std::string_view url);
