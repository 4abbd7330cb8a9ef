// The tracks of a Matroska file, as it describes them.
#pragma once

#include "playcore/formats/matroska/ebml.h"
#include "playcore/formats/splitter/track.h"

namespace playcore {

// Null for what is neither sound nor a picture. A track that isn't meant to be played
// by default isn't enabled.
scoped_refptr<Track> MakeMatroskaTrack(const EbmlElement& entry);

}  // namespace playcore
