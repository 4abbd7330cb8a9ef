// Tests write bytes as text.
#pragma once

#include <span>
#include <string>

#include "platform/base/numbers.h"

namespace nettrans_testing {

inline std::span<const uint8_t> BytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

inline std::string TextOf(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }

inline std::string TextFromHex(std::string_view digits) {
  std::vector<uint8_t> bytes;
  base::HexStringToBytes(digits, &bytes);
  return TextOf(bytes);
}

}  // namespace nettrans_testing
