// Reads, joins and writes HTTP addresses.
#pragma once

#include <string>
#include <string_view>

#include "nettrans/include/network_callbacks.h"
#include "platform/net/gurl.h"

namespace zenmo_network::detail {

// Of an HTTP or HTTPS address; a text without a scheme is HTTP. Invalid for other schemes, and
// without a host.
GURL ParseHttpUrl(std::string_view url);

// Where a redirect from `url` leads. A location without a scheme is relative.
std::string JoinUrl(std::string_view url, std::string_view location);

// For logs: a password may stand before the host.
std::string WithoutLogin(std::string_view url);

// For a query: a blank becomes "+", all but letters and digits "%XX".
std::string UrlEncode(std::string_view text);
// "a=1&b=2"; the caller has escaped what needs it.
std::string JoinFields(const HttpPairs& fields);

// Whether a URL, or a name or value of the pairs, would forge lines in a head.
bool HasLineBreak(std::string_view text);
bool HasLineBreak(const HttpPairs& pairs);

}  // namespace zenmo_network::detail
