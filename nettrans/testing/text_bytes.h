// Tests write bytes as text.
#pragma once

#include <span>
#include <string>

#include "nettrans/common/bytes_of.h"
#include "platform/base/numbers.h"

namespace nettrans_testing {

using zenmo_network::detail::BytesOf;

inline std::string TextOf(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }

inline std::string TextFromHex(std::string_view digits) {
  std::vector<uint8_t> bytes;
  base::HexStringToBytes(digits, &bytes);
  return TextOf(bytes);
}

}  // namespace nettrans_testing
