// The media type of 16-bit PCM with any number of channels, as decoders offer it.
#pragma once

#include "platform/graph/media_type.h"

namespace playcore {

// The extensible format names the speakers. The channels come in the order of the
// mask's bits: left, right, centre, bass, back left, back right, side left, side
// right.
MediaType ExtensiblePcmType(int channels, int rate);
MediaType PlainPcmType(int channels, int rate);

}  // namespace playcore
