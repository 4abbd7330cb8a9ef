/*
 * Turns a disc's table of contents into the CDDiscInfo that a host receives. Durations and start
 * addresses go into two vectors, and the info struct then points at their storage, so the
 * description has to outlive each use of that info.
 */
#include "playcore/tools/ripper/disc_description.h"

#include "platform/graph/media_time.h"

namespace playcore {
namespace {

int AddressOf(int32_t sector) { return sector + cdrom::kAddressOfSectorZero; }
int SecondsAt(int32_t sector) { return AddressOf(sector) / cdrom::kSectorsPerSecond; }

// Packs a digit sum into the top byte, the playing time in seconds into the middle, and the track
// count into the low byte. A track that starts at second 182 adds 1 + 8 + 2 = 11 to the sum.
uint32_t CddbDiscId(const cdrom::TableOfContents& table) {
  uint32_t digit_sum = 0;
  for (const cdrom::Track& track : table) {
    for (int seconds = SecondsAt(track.start); seconds > 0; seconds /= 10)
      digit_sum += seconds % 10;
  }
  const uint32_t seconds = SecondsAt(table.back().end) - SecondsAt(table.front().start);
  return digit_sum % 255 << 24 | seconds << 8 | static_cast<uint32_t>(table.size());
}

}  // namespace

DiscDescription::DiscDescription(const cdrom::TableOfContents& table) {
  for (const cdrom::Track& track : table) {
    // Multiplying first keeps the fraction: at 75 sectors a second, 100 sectors last 1.33 seconds,
    // not 1.
    const int64_t duration = track.sectors() * kUnitsPerSecond / cdrom::kSectorsPerSecond;
    tracks_.push_back({track.number, 0, duration});
    starts_.push_back(AddressOf(track.start));
  }
  // Filled after the loop, because a push_back can move the storage that the two pointers refer
  // to.
  info_ = {.discId = CddbDiscId(table),
           .bitsPerSample = kCdBitsPerSample,
           .channels = kCdChannels,
           .sampleRate = kCdSampleRate,
           .bytesPerSecond = kCdBitsPerSample * kCdChannels * kCdSampleRate,
           .reserved = false,
           .trackCount = static_cast<int32_t>(table.size()),
           .totalSeconds = SecondsAt(table.back().end),
           .tracks = tracks_.data(),
           .trackStarts = starts_.data()};
}

}  // namespace playcore
