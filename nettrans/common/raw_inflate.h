// Decompresses what servers send as "gzip".
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace zenmo_network::detail {

// All bytes of a gzip stream, or of deflate data with a zlib header or none.
// Nothing for data that is damaged or cut short, or holds more than `limit` bytes.
std::optional<std::vector<uint8_t>> RawInflate(std::span<const uint8_t> input, size_t limit);

}  // namespace zenmo_network::detail
