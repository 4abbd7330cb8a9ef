// The parts of an HTTP address that the core needs.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "nettrans/include/network_callbacks.h"

namespace zenmo_network::detail {

// "[http://][user@]host[:port][/path]" in parts; a URL without a scheme is HTTP.
// The port of an HTTPS URL goes to `https_port`, the other one is 0. Without a
// port the answer is 80 and 0, for either scheme. False, with nothing stored, for
// a scheme that stands only inside the text, a part that is missing and a port that
// is no number.
bool ParseHttpUrl(std::string_view url, std::string* host, uint16_t* http_port,
                  uint16_t* https_port);

// The path with its query, "/" for none, and "http" or "https"; `scheme` may be
// null. False for a scheme that stands only inside the text, and for a path
// without a host before it.
bool ParseHttpUrlParts(std::string_view url, std::string* path, std::string* scheme);

// The path and "host[:port]" of a URL that begins with "http://", as a request names them;
// false for others.
bool SplitHttpUrl(std::string_view url, std::string* path, std::string* host);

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
