// The parts of an HTTP address that the core needs.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace zenmo_network::detail {

// "[http://][user@]host[:port][/path]" in parts; a URL without a scheme is HTTP.
// The port of an HTTPS URL goes to `https_port`, the other one is 0. Without a
// port the answer is 80 and 0, for either scheme. False, with nothing stored, for
// a scheme inside the text, a part that is missing and a port that is no number.
bool ParseHttpUrl(std::string_view url, std::string* host, uint16_t* http_port,
                  uint16_t* https_port);

}  // namespace zenmo_network::detail
