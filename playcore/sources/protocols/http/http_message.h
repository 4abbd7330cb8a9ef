// The requests and response headers of HTTP, and of the protocols that look like it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "playcore/sources/protocols/stream_url.h"
#include "playcore/sources/protocols/transport/connection.h"

namespace playcore {

struct HttpMessage {
  // Up to the blank line; what follows is left for the connection's next read. Nothing when
  // the header doesn't end within 64 KiB.
  static std::optional<HttpMessage> Read(Connection* connection);

  // The first line, the header lines and the blank one.
  std::string ToText() const;

  // Of a response, whatever its protocol is called: "ICY 200 OK" has 200. 0 when there is none.
  int StatusCode() const;
  // The values of a header, in their order. Names match in any case, and as far as the line's
  // own name goes: "Content" answers for "Content-Length".
  std::vector<std::string> FindHeaders(std::string_view name) const;
  std::optional<std::string> FindHeader(std::string_view name) const;

  std::string first_line;
  std::vector<std::string> headers;  // "Name: value"
};

// "GET /a%20b HTTP/1.0"
std::string HttpRequestLine(std::string_view method, std::string_view uri);
// The header line for the login of an address. Nothing when it has no user.
std::optional<std::string> BasicAuthorization(const ParsedUrl& url);

}  // namespace playcore
