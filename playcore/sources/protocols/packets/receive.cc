/*
 * Reads a piece of a given length from a connection as a whole, or gives nothing.
 */
#include "playcore/sources/protocols/packets/receive.h"

#include "platform/base/numbers.h"

namespace playcore {

std::optional<std::string> Receive(Connection* connection, int64_t size) {
  // Checked before the memory is taken, as the size comes from the server.
  if (size < 0 || size > kLargestPiece) return std::nullopt;
  std::string bytes(size, 0);
  if (connection->ReadExact(bytes.data(), static_cast<int>(size)) != size) return std::nullopt;
  return bytes;
}

std::optional<std::string> ReceiveBody(Connection* connection, const HttpMessage& message) {
  int64_t length = 0;
  base::StringToInt64(message.FindHeader("Content-Length").value_or(""), &length);
  return Receive(connection, length);
}

}  // namespace playcore
