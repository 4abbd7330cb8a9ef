// The settings record for the player core's own use, and where it keeps files.
#pragma once

#include <string>

#include "playcore/include/player_settings.h"

namespace playcore {

// In the user's application data. Empty when that folder can't be told.
std::wstring GetDefaultDataFolder();

}  // namespace playcore
