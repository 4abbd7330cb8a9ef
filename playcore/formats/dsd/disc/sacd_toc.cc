/*
 * Reads the master TOC, checks it, then follows its two area fields to the sectors of each area.
 * ParseArea checks an area's signature and version, has FindBlocks walk the sectors behind the
 * first for texts, track list and time list, and lets ReadTrack put each track together from those
 * three. A bad master TOC ends the reading with nothing, while a bad area costs that area alone.
 */
#include "playcore/formats/dsd/disc/sacd_toc.h"

#include <algorithm>

#include "common/big_endian.h"
#include "playcore/formats/dsd/disc/sacd_texts.h"

namespace playcore {
namespace {

using Bytes = std::span<const uint8_t>;

// Where the fields stand in the first sector of a table.
namespace master_field {
// `sector` is the place of a 32-bit sector number, `length` that of a 16-bit count of sectors.
constexpr struct { size_t sector, length; } kAreas[] = {{64, 84}, {72, 86}};
constexpr size_t kCharacterSet = 138;
}  // namespace master_field

namespace area_field {
constexpr size_t kLength = 10;
constexpr size_t kFrameFormat = 21;
constexpr size_t kChannels = 32;
constexpr size_t kSpeakerLayout = 33;
constexpr size_t kTrackCount = 69;
constexpr size_t kFirstSector = 72;
constexpr size_t kLastSector = 76;
constexpr size_t kCharacterSet = 90;
}  // namespace area_field

// The track list and the time list each hold two columns of 255 entries of 4 bytes.
constexpr size_t kStartColumn = 8;
// Behind the first column: 8 + 255 * 4 = 1028.
constexpr size_t kLengthColumn = 1028;

constexpr int kDiscTextSectors = 8;
// The master sector, eight of texts and the closing "SACD_Man": 10 in all.
constexpr int kMasterTocSectors = 1 + kDiscTextSectors + 1;

uint16_t Read16(Bytes bytes, size_t at) { return zenmo::ReadBigEndian<uint16_t>(&bytes[at]); }
uint32_t Read32(Bytes bytes, size_t at) { return zenmo::ReadBigEndian<uint32_t>(&bytes[at]); }
Bytes FromSector(Bytes bytes, size_t sector) { return bytes.subspan(sector * kSacdSectorSize); }
// The two bytes behind the 8 of the signature: 1.20 passes, 2.0 doesn't.
bool HasKnownVersion(Bytes toc) { return toc[8] < 2 && toc[9] <= 20; }

bool IsMasterToc(Bytes toc) {
  if (!HasSignature(toc, kMasterTocSignature) || !HasKnownVersion(toc)) return false;
  for (int i = 1; i <= kDiscTextSectors; ++i) {
    if (!HasSignature(FromSector(toc, i), "SACDText")) return false;
  }
  return HasSignature(FromSector(toc, kMasterTocSectors - 1), "SACD_Man");
}

// Each from its first sector to the end of what was read; empty when the area has none.
struct AreaBlocks {
  Bytes texts, track_list, time_list;
};

AreaBlocks FindBlocks(Bytes toc) {
  // The table may claim more sectors than were read, so the walk stops at whichever ends first:
  // with 40 claimed and 16 read, the last one looked at is 15.
  const size_t length =
      std::min<size_t>(Read16(toc, area_field::kLength), toc.size() / kSacdSectorSize);
  AreaBlocks blocks;
  for (size_t sector = 1; sector < length; ++sector) {
    const Bytes block = FromSector(toc, sector);
    if (HasSignature(block, "SACDTTxt")) {
      if (blocks.texts.empty()) blocks.texts = block;  // the others are translations
    } else if (HasSignature(block, "SACDTRL1")) {
      blocks.track_list = block;
    } else if (HasSignature(block, "SACDTRL2")) {
      blocks.time_list = block;
    } else if (HasSignature(block, "SACD_IGL")) {
      sector += 1;  // it has two
    } else if (HasSignature(block, "SACD_ACC")) {
      // With the loop's own step this passes 32 sectors.
      sector += 31;
    } else {
      // An unknown sector ends the search, but the blocks found before it still count.
      break;
    }
  }
  return blocks;
}

SacdTrack ReadTrack(const AreaBlocks& blocks, int index, uint8_t character_set) {
  SacdTrack track;
  if (!blocks.track_list.empty()) {
    track.start = Read32(blocks.track_list, kStartColumn + 4 * index);
    track.length = Read32(blocks.track_list, kLengthColumn + 4 * index);
  }
  if (!blocks.time_list.empty()) {
    // Minutes, seconds and frames of 1/75 second: 3, 25, 30 gives 180 + 25 + 0.4 = 205.4. The
    // track count is a single byte, so `index` is at most 254 and the last entry ends at byte 1028
    // + 4 * 255 = 2048 of the block.
    const Bytes time = blocks.time_list.subspan(kLengthColumn + 4 * index);
    track.duration = time[0] * 60 + time[1] + time[2] / 75.0;
  }
  if (!blocks.texts.empty()) track.title = ReadSacdTrackTitle(blocks.texts, index, character_set);
  return track;
}

std::optional<SacdAreaToc> ParseArea(Bytes toc) {
  if (!HasSignature(toc, "TWOCHTOC") && !HasSignature(toc, "MULCHTOC")) return std::nullopt;
  if (!HasKnownVersion(toc) || Read16(toc, area_field::kLength) == 0) return std::nullopt;
  const AreaBlocks blocks = FindBlocks(toc);
  SacdAreaToc area;
  area.channels = toc[area_field::kChannels];
  area.speaker_layout = toc[area_field::kSpeakerLayout] & 0x1F;
  // The low four bits name the coding of the sound; 0 is DST.
  area.is_dst = (toc[area_field::kFrameFormat] & 0x0F) == 0;
  area.first_sector = Read32(toc, area_field::kFirstSector);
  area.last_sector = Read32(toc, area_field::kLastSector);
  area.has_track_list = !blocks.track_list.empty();
  // Tracks are listed even without a track list. Their start and length then stay 0, which is why
  // `has_track_list` is kept.
  for (int i = 0; i < toc[area_field::kTrackCount]; ++i) {
    area.tracks.push_back(ReadTrack(blocks, i, toc[area_field::kCharacterSet]));
  }
  return area;
}

}  // namespace

std::optional<SacdToc> ReadSacdToc(const SacdSectors& sectors) {
  const std::vector<uint8_t> master = sectors.Read(kMasterTocSector, kMasterTocSectors);
  if (!IsMasterToc(master)) return std::nullopt;
  SacdToc toc;
  const uint8_t character_set = master[master_field::kCharacterSet];
  // IsMasterToc has found "SACDText" in sector 1, as ReadSacdDiscText demands of its block.
  toc.album = ReadSacdDiscText(FromSector(master, 1), kAlbumTitle, character_set);
  toc.artist = ReadSacdDiscText(FromSector(master, 1), kAlbumArtist, character_set);

  for (const auto& field : master_field::kAreas) {
    const uint32_t first = Read32(master, field.sector);
    // Sector 0 stands for no area, and the result keeps its default without tracks.
    if (first == 0) continue;
    std::optional<SacdAreaToc> area = ParseArea(sectors.Read(first, Read16(master, field.length)));
    if (!area) continue;
    // Whatever its signature says.
    const bool is_stereo = area->channels == 2 && area->speaker_layout == 0;
    (is_stereo ? toc.two_channel : toc.multichannel) = std::move(*area);
  }
  return toc;
}

}  // namespace playcore
