// The form of the pointer's messages, whether a server or a test moves it.
#pragma once

#include "platform/shared/include/messages.h"

namespace platform {

inline void PostPointerMessage(HWND window, UINT message, int x, int y, bool pressed) {
  PostMessageW(window, message, pressed ? MK_LBUTTON : 0,
               static_cast<uint16_t>(x) | LPARAM{static_cast<uint16_t>(y)} << 16);
}

}  // namespace platform
