// The decoder configuration record of H.264 ("avcC"), as Matroska and MP4 keep it, and the
// bare parameter sets that a media type carries in its place: each behind its length in
// two bytes, the high one first.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace zenmo {

// Appends the record's sets. False when it is cut off.
bool AppendAvcParameterSets(std::span<const uint8_t> record, std::vector<uint8_t>* sets);

// `length_size` is the bytes of the length before each unit of a picture. Nothing unless
// that is 1 to 4, and the sets are whole and no more than a record holds.
std::optional<std::vector<uint8_t>> MakeAvcRecord(std::span<const uint8_t> sets, uint32_t profile,
                                                  uint32_t level, uint32_t length_size);

}  // namespace zenmo
