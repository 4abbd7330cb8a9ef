// How a track of MPEG audio is described, in whatever file it is.
#pragma once

#include "playcore/formats/audio_track.h"
#include "playcore/formats/mpeg_audio_header.h"

namespace playcore {

// Fills the track in as the header of one of its frames tells.
void DescribeMpegAudio(const MpegAudioHeader& header, AudioTrack* track);

}  // namespace playcore
