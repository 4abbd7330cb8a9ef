// A VST 2 effect with an editor as real ones have it: a child window on an X11
// connection of its own. It ends the process when it can't make that.
#pragma once

#include <cstdint>

inline constexpr int kEditorWidth = 200;
inline constexpr int kEditorHeight = 120;
inline constexpr uint32_t kEditorColour = 0x20C040;
