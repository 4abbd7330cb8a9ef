// What the tables of contents (TOC) of an SACD say: the master TOC, and that of each area.
// Sectors and lengths are as the disc has them, and may point anywhere.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "playcore/formats/dsd/disc/sacd_sectors.h"

namespace playcore {

struct SacdTrack {
  int64_t start = 0;    // sector
  int64_t length = 0;   // sectors
  double duration = 0;  // seconds; 0 without a time list
  std::string title;
};

struct SacdAreaToc {
  int channels = 0;
  int speaker_layout = 0;
  bool is_dst = false;
  int64_t first_sector = 0;  // of all its sound
  int64_t last_sector = 0;
  bool has_track_list = false;  // without one the tracks have no place
  std::vector<SacdTrack> tracks;
};

struct SacdToc {
  std::string album;
  std::string artist;
  // An area that is missing or broken has no tracks.
  SacdAreaToc two_channel;
  SacdAreaToc multichannel;
};

// Nothing when the master TOC is unreadable, incomplete or of an unknown version.
std::optional<SacdToc> ReadSacdToc(const SacdSectors& sectors);

}  // namespace playcore
