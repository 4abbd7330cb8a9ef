// Chooses where windows appear, and gives them their handles. Any thread, with none of
// the desktop's locks held.
#pragma once

#include <memory>
#include <optional>

#include "platform/shared/x11/x11_connection.h"

namespace platform {

// The server that new windows go to; null for off screen. Nothing when the settings
// insist on a server and there is none.
std::optional<std::shared_ptr<X11Connection>> ChooseScreen();

// A handle that no window has had: an id of that server, or for null a number that no
// server gives. Null when the server has none.
HWND NewHandle(X11Connection* server);

}  // namespace platform
