// How a track of MPEG audio is described, in whatever file it is.
#pragma once

#include "playcore/formats/mp3/mpeg_audio_header.h"
#include "playcore/formats/splitter/audio_track.h"

namespace playcore {

// Fills the track in as the header of one of its frames tells.
void DescribeMpegAudio(const MpegAudioHeader& header, AudioTrack* track);

}  // namespace playcore
