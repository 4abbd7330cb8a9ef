// A connection through a SOCKS5 proxy.
#pragma once

#include "playcore/sources/protocols/stream_url.h"
#include "playcore/sources/protocols/transport/connection.h"

namespace playcore {

// The proxy looks the host up. After a failure the connection is closed.
bool ConnectViaSocks5(Connection* connection, const std::string& host, int port,
                      const ParsedUrl& proxy);

}  // namespace playcore
