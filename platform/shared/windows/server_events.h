// Turns what an X11 server reports into messages, and repaints what it uncovers.
#pragma once

#include "platform/shared/x11/x11_connection.h"

namespace platform {

// On the connection's thread.
void OnServerEvent(const X11Connection& server, const xcb_generic_event_t& event);

}  // namespace platform
