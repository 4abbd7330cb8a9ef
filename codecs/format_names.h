// What hosts hear of a track's format.
#pragma once

#include <string>

#include "codecs/media_file.h"
#include "platform/win32/guid.h"

namespace codecs {

// The short name that they show: "FLAC".
std::string FormatNameOf(const MediaFile& file, int track);
// By which the player core tells codecs apart.
GUID SubtypeOf(const MediaFile& file, int track);

}  // namespace codecs
