// Writes one-bit audio as the image of an SACD, for tests and benchmarks.
//
// Frames run across the borders of sectors, with packets of other types between them. Each
// track begins in a sector of its own.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "playcore/formats/dsd/testing/dsd_sound.h"

namespace playcore {

struct SacdImage {
  using Frames = std::vector<std::vector<uint8_t>>;

  struct Track {
    Frames frames;
    std::string title = {};  // in the area's character set
    // Minutes, seconds and frames, where the time list is to tell other than the truth.
    std::optional<std::array<uint8_t, 3>> time = {};
  };
  struct Area {
    int channels = 2;
    bool dst = false;
    int character_set = 0;
    std::vector<Track> tracks;
  };

  // Where the tables lie, for tests that break them. An area's table has its first sector,
  // the track list, the time list, two blocks that nobody reads, and the texts, which lie
  // behind the first sector of their block.
  static constexpr int kMasterSector = 510;
  static constexpr int kTrackListOffset = 1, kTimeListOffset = 2, kTextsOffset = 37;
  static constexpr int kAreaTocLength = 40;
  static constexpr int AreaSector(int area) { return 540 + area * kAreaTocLength; }
  static constexpr int kFirstSoundSector = 620;

  // The bytes, with sectors of 2,048 or 2,064.
  std::string Write(int sector_size = 2048) const;

  std::vector<Area> areas;  // two at most
  std::string album = {};
  std::string artist = {};
  int character_set = 0;
};

// A sound as plain frames; what is left over is dropped.
SacdImage::Frames CutIntoFrames(const DsdSound& sound);

}  // namespace playcore
