// Lists what a DSD source holds.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/base/file_path.h"

namespace playcore {

struct SuperCDTrackRecord {
  int32_t index = 0;     // from 0, tracks with two channels first
  int64_t duration = 0;  // in units of 100 ns
  std::wstring title;
  std::wstring album;
  std::wstring artist;
  int32_t channels = 0;
  int32_t sample_rate = 0;  // of the one-bit samples, Hz
  int32_t bit_rate = 0;     // of the whole source, bits per second
};

// Appends a record for each track and returns how many tracks there are: 0 when
// the path is no DSD source. On the caller's thread. `stop`, when given, is
// asked before each track; true ends the listing with 0 and leaves the records
// that are there.
int EnumerateSuperCDTracks(const base::FilePath& path, std::vector<SuperCDTrackRecord>* records,
                           const std::function<bool()>& stop = nullptr);

}  // namespace playcore
