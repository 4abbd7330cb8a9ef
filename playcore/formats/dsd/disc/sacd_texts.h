// The texts in an SACD's tables, as UTF-8. A text that doesn't end within the bytes given is
// absent: empty. `character_set` is the byte of the table that names it.
#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace playcore {

enum SacdDiscText { kAlbumTitle = 0, kAlbumArtist = 1 };

// `block` begins with a "SACDText" sector.
std::string ReadSacdDiscText(std::span<const uint8_t> block, SacdDiscText item,
                             uint8_t character_set);

// `block` begins with a "SACDTTxt" sector; texts may lie behind that one.
std::string ReadSacdTrackTitle(std::span<const uint8_t> block, int track, uint8_t character_set);

}  // namespace playcore
