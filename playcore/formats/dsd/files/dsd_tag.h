// Title, album and artist out of the ID3 tags that DSD files carry.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "playcore/formats/dsd/sacd_media.h"
#include "playcore/formats/dsd/sacd_reader.h"

namespace playcore {

// The bytes of the tag at the medium's position: empty when there is none, or
// one that is larger than `limit`.
std::vector<uint8_t> LoadDsdTag(sacd_media_t* media, int64_t limit);

// Fills in the texts that the tag has. UTF-16 becomes UTF-8, other text is
// handed on as it is.
void ReadDsdTag(std::span<const uint8_t> tag, SacdTrackInfo* info);

}  // namespace playcore
