// From an address to a client that is streaming: through playlists, redirects and other
// protocols, and the proxy of the player's settings.
#pragma once

#include <memory>
#include <string_view>

#include "playcore/sources/protocols/protocol_stream.h"

namespace playcore {

// Waits for the servers. Null when nothing opens, and soon after the signal is raised.
std::unique_ptr<ProtocolStream> OpenStream(std::wstring_view address, const StopSignal* stop);

}  // namespace playcore
