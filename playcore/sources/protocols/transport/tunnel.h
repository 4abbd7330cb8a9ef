// Connections for the protocols that an HTTP proxy can't speak itself.
#pragma once

#include <string>

#include "playcore/sources/protocols/protocol_stream.h"
#include "playcore/sources/protocols/transport/connection.h"

namespace playcore {

// By CONNECT. After a failure the connection is closed.
bool ConnectViaHttpProxy(Connection* connection, const std::string& host, int port,
                         const ParsedUrl& proxy);

// Through the SOCKS5 proxy of the options, else through their HTTP proxy. Without one, and when
// the tunnel fails, directly.
bool ConnectThroughTunnel(Connection* connection, const std::string& host, int port,
                          const StreamOptions& options);

}  // namespace playcore
