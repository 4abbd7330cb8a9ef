// What libavformat doesn't tell about a track of an MP4 file.
#pragma once

#include <map>

#include "playcore/formats/mp4/mp4_box.h"

namespace playcore {

struct Mp4Tables {
  // The box that describes the first sample, with its head.
  std::vector<uint8_t> sample_entry;
  // How much later than decoded each of the first samples is shown, in the track's
  // unit. The others aren't delayed.
  std::vector<int32_t> delays;
  // Which of the track's times is the movie's 0, by its edit list. What lies before isn't
  // meant to be seen or heard; a negative one delays the track.
  int64_t origin = 0;

  // Nothing for a track without an entry.
  static std::optional<Mp4Tables> Read(ISourceStream* stream, const Mp4Box& movie,
                                       const Mp4Box& track, int sample_count);
};

// The tracks of a movie, by their ids.
std::map<uint32_t, Mp4Box> FindMp4Tracks(ISourceStream* stream, const Mp4Box& movie);

}  // namespace playcore
