// Compresses a request's body.
#pragma once

#include <string>
#include <string_view>

namespace zenmo_network::detail {

class RawDeflateWriter {
 public:
  // A gzip stream, always with the header 1F 8B 08 00 00 00 00 00 00 0B. Empty for a
  // null pointer, for 2 GiB or more, and without memory.
  static std::string Compress(std::string_view data);
};

}  // namespace zenmo_network::detail
