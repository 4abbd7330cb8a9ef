// The settings of the player core that has loaded this library.
#pragma once

#include <atomic>

#include "playcore/include/player_settings.h"

namespace codecs {

// Null until a player core has made a filter.
inline std::atomic<PlayerSettings*> g_player_settings{nullptr};

}  // namespace codecs
