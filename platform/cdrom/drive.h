// An optical drive with the disc in it, open for reading.
//
// One thread at a time uses a drive. Reads block, and deliver all that was asked for or
// nothing.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace cdrom {

inline constexpr int kAudioSectorSize = 2352;  // 588 frames of 16-bit stereo
inline constexpr int kDataSectorSize = 2048;
inline constexpr int kSectorsPerSecond = 75;
// A disc's addresses (minutes, seconds, frames) count two seconds before sector 0.
inline constexpr int kAddressOfSectorZero = 150;

struct Track {
  int32_t sectors() const { return end - start; }  // a broken table may give 0 or less

  int number = 0;  // 1 to 99; a disc's first needn't be 1
  bool is_audio = false;
  int32_t start = 0;  // the first sector
  int32_t end = 0;    // the first sector of the next track, or of the lead-out
};

// In the order of the disc, and never empty.
using TableOfContents = std::vector<Track>;

enum class ReadResult {
  kDone,
  kUnreadable,  // another try, or other sectors, may succeed
  kDeviceGone,
  kDiscChanged,  // or taken out, since the table was read
};

class Drive {
 public:
  virtual ~Drive() = default;

  // Nothing without a disc, or for a disc that has no table.
  virtual std::optional<TableOfContents> ReadTable() = 0;
  // Whether the disc whose table was read is still there.
  virtual bool IsReady() = 0;
  // After ReadTable. Sectors of kAudioSectorSize bytes.
  virtual ReadResult ReadAudio(int32_t first, int count, void* buffer) = 0;

  // Sectors of kDataSectorSize bytes.
  virtual bool ReadData(int64_t first, int64_t count, void* buffer) = 0;
  // Of the data, in bytes; 0 when the drive doesn't tell.
  virtual int64_t Size() = 0;
};

}  // namespace cdrom
