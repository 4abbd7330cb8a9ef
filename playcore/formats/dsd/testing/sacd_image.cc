/*
 * Builds the image as one string. Write makes the zeroed sectors for the tables, then WriteArea
 * appends each track's sound at the end and goes back to put its place into the tables. The
 * string's size tells the next free sector, so tables must be filled in without making it longer.
 */
#include "playcore/formats/dsd/testing/sacd_image.h"

#include <algorithm>

#include "playcore/formats/dsd/testing/dsd_files.h"

namespace playcore {
namespace {

constexpr size_t kSector = 2048;
constexpr int kAudio = 2, kSupplementary = 3, kPadding = 7;

// Minutes, seconds and frames.
std::string TimeCode(size_t frames) {
  // With 75 frames a second, frame 10000 is 2, 13, 25.
  return BigEndian(frames / 4500, 1) + BigEndian(frames / 75 % 60, 1) + BigEndian(frames % 75, 1);
}

// Packs packets into sectors, and cuts them where a sector is full.
class SectorPacker {
 public:
  SectorPacker(std::string* image, bool dst, int first_time)
      : image_(image), dst_(dst), time_(first_time) {}

  void Add(int type, std::string_view bytes) {
    bool starts_frame = type == kAudio;
    do {
      const size_t overhead = 2 + (starts_frame ? TimeCodeSize() : 0);
      // A sector takes at most seven packets, as their count has three bits. It is also closed
      // where no byte of the packet would fit behind the overhead.
      if (infos_.size() == 2 * 7 || Used() + overhead >= kSector) Flush();
      // Needs the state after Flush: an empty sector has room for 2042 bytes of a plain frame's
      // beginning, or 2045 of its rest.
      const size_t size = std::min(bytes.size(), kSector - Used() - overhead);
      // The start bit, the type from bit 11 and the size below: 2042 bytes that begin a frame give
      // 0x97FA.
      infos_ += BigEndian(starts_frame << 15 | type << 11 | size, 2);
      if (starts_frame) AddTime();
      data_ += bytes.substr(0, size);
      bytes.remove_prefix(size);
      starts_frame = false;
    } while (!bytes.empty());
  }

  void Flush() {
    std::string sector =
        BigEndian(infos_.size() / 2 << 5 | frames_ << 2 | dst_, 1) + infos_ + times_ + data_;
    sector.resize(kSector);
    *image_ += sector;
    infos_.clear();
    times_.clear();
    data_.clear();
    frames_ = 0;
  }

 private:
  void AddTime() {
    // `dst_` counts as 0 or 1, so only compressed frames get the fourth byte that TimeCodeSize
    // allows for.
    times_ += TimeCode(time_++) + std::string(dst_, '\x11');
    ++frames_;
  }
  size_t TimeCodeSize() const { return dst_ ? 4 : 3; }
  size_t Used() const { return 1 + infos_.size() + times_.size() + data_.size(); }

  std::string* image_;
  bool dst_;
  int time_;  // of the next frame
  std::string infos_, times_, data_;
  int frames_ = 0;
};

// Overwrites in place. The bytes must end within the image, or it would grow and shift the sound
// that follows.
void Put(std::string* image, size_t sector, size_t offset, const std::string& bytes) {
  image->replace(sector * kSector + offset, bytes.size(), bytes);
}

void AppendSound(std::string* image, const SacdImage::Frames& frames, bool dst, int first_time) {
  SectorPacker packer(image, dst, first_time);
  for (size_t i = 0; i < frames.size(); ++i) {
    if (i > 0) packer.Add(i % 2 ? kSupplementary : kPadding, std::string(5 + i % 23, '\xFF'));
    packer.Add(kAudio, std::string(frames[i].begin(), frames[i].end()));
  }
  // Closes the sector so that the next track begins in a new one; a track without frames still
  // takes one.
  packer.Flush();
}

std::string TimeOf(const SacdImage::Track& track) {
  if (track.time) return std::string(track.time->begin(), track.time->end());
  return TimeCode(track.frames.size());
}

// A performer before the title, and a composer behind it.
std::string TextsOf(const SacdImage::Track& track) {
  std::string texts("\3\0\0\0", 4);
  for (const std::string& item :
       {std::string("\2 Somebody"), "\1 " + track.title, std::string("\4 Another")}) {
    // Adds one to four zeros, so that each text is terminated and the next begins at a multiple of
    // four: 10 bytes get two, 12 get four.
    texts += item + std::string(4 - item.size() % 4, '\0');
  }
  return texts;
}

void WriteArea(std::string* image, size_t toc, const SacdImage::Area& area) {
  const size_t track_list = toc + SacdImage::kTrackListOffset;
  const size_t time_list = toc + SacdImage::kTimeListOffset;
  const size_t texts = toc + SacdImage::kTextsOffset;
  Put(image, toc, 0, area.channels == 2 ? "TWOCHTOC\1\x14" : "MULCHTOC\1\x14");
  Put(image, toc, 10, BigEndian(SacdImage::kAreaTocLength, 2));
  Put(image, toc, 21, BigEndian(area.dst ? 0 : 2, 1));
  Put(image, toc, 32, BigEndian(area.channels, 1) + BigEndian(area.channels == 2 ? 0 : 4, 1));
  Put(image, toc, 69, BigEndian(area.tracks.size(), 1));
  Put(image, toc, 72, BigEndian(image->size() / kSector, 4));
  Put(image, toc, 90, BigEndian(area.character_set, 1));
  Put(image, track_list, 0, "SACDTRL1");
  Put(image, time_list, 0, "SACDTRL2");
  Put(image, time_list + 1, 0, "SACD_IGL");
  Put(image, time_list + 3, 0, "SACD_ACC");
  Put(image, texts, 0, "SACDTTxt");

  // Counted from the start of the texts' block. Two sectors are left for the texts of all tracks;
  // longer ones would run into what follows the area's table.
  size_t text_offset = kSector;
  int time = 0;
  for (size_t i = 0; i < area.tracks.size(); ++i) {
    const SacdImage::Track& track = area.tracks[i];
    const size_t start = image->size() / kSector;
    AppendSound(image, track.frames, area.dst, time);
    time += static_cast<int>(track.frames.size());
    Put(image, track_list, 8 + 4 * i, BigEndian(start, 4));
    Put(image, track_list, 1028 + 4 * i, BigEndian(image->size() / kSector - start, 4));
    Put(image, time_list, 1028 + 4 * i, TimeOf(track));
    Put(image, texts, 8 + 2 * i, BigEndian(text_offset, 2));
    Put(image, texts, text_offset, TextsOf(track));
    text_offset += TextsOf(track).size();
  }
  Put(image, toc, 76, BigEndian(image->size() / kSector - 1, 4));
}

}  // namespace

std::string SacdImage::Write(int sector_size) const {
  std::string image(kFirstSoundSector * kSector, '\0');
  Put(&image, kMasterSector, 0, "SACDMTOC\1\x14");
  Put(&image, kMasterSector, 138, BigEndian(character_set, 1));
  for (int i = 1; i <= 8; ++i) Put(&image, kMasterSector + i, 0, "SACDText");
  // Where album and artist begin: an album of four bytes lies at 64, its zero at 68 and the artist
  // at 69.
  Put(&image, kMasterSector + 1, 16, BigEndian(64, 2) + BigEndian(65 + album.size(), 2));
  Put(&image, kMasterSector + 1, 64, album + '\0' + artist);
  Put(&image, kMasterSector + 9, 0, "SACD_Man");
  for (size_t i = 0; i < areas.size(); ++i) {
    Put(&image, kMasterSector, 64 + 8 * i, BigEndian(AreaSector(i), 4));
    Put(&image, kMasterSector, 84 + 2 * i, BigEndian(kAreaTocLength, 2));
    WriteArea(&image, AreaSector(i), areas[i]);
  }
  if (sector_size == kSector) return image;

  std::string wrapped;
  for (size_t at = 0; at < image.size(); at += kSector) {
    // 12 bytes in front and 4 behind make 2,064.
    wrapped += "sector head " + image.substr(at, kSector) + "tail";
  }
  return wrapped;
}

SacdImage::Frames CutIntoFrames(const DsdSound& sound) {
  SacdImage::Frames frames;
  const int size = sound.frame_size();
  for (auto at = sound.bytes.begin(); sound.bytes.end() - at >= size; at += size) {
    frames.emplace_back(at, at + size);
  }
  return frames;
}

}  // namespace playcore
