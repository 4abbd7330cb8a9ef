// Pieces of a size that the server has told.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "playcore/sources/protocols/http/http_message.h"

namespace playcore {

// Of a packet, a command, a header or a body.
inline constexpr int64_t kLargestPiece = 1'024'000;

// Nothing when the size is negative or too large, and unless all bytes come.
std::optional<std::string> Receive(Connection* connection, int64_t size);
// As many as the message's "Content-Length" tells; none without one.
std::optional<std::string> ReceiveBody(Connection* connection, const HttpMessage& message);

}  // namespace playcore
