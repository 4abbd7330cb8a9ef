// Text as the bytes that are sent.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace zenmo_network::detail {

inline std::span<const uint8_t> BytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

}  // namespace zenmo_network::detail
