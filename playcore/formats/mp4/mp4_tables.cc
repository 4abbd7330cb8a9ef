#include "playcore/formats/mp4/mp4_tables.h"

#include <algorithm>

#include "common/big_endian.h"
#include "platform/graph/media_time.h"
#include "playcore/formats/splitter/stream_reader.h"

namespace playcore {
namespace {

uint32_t ReadTrackId(ISourceStream* stream, const Mp4Box& track) {
  const auto head = FindMp4Box(stream, track, {"tkhd"});
  if (!head) return 0;
  const std::vector<uint8_t> data = ReadMp4Bytes(stream, head->data, head->end);
  // Two times of four or, in version 1, of eight bytes stand before the id.
  const size_t place = !data.empty() && data[0] == 1 ? 20 : 12;
  return data.size() < place + 4 ? 0 : zenmo::ReadBigEndian<uint32_t>(&data[place]);
}

std::vector<uint8_t> ReadSampleEntry(ISourceStream* stream, const Mp4Box& tables) {
  const auto entries = FindMp4Box(stream, tables, {"stsd"});
  const auto entry = entries ? ReadMp4Box(stream, *entries, entries->data + 8) : std::nullopt;
  return entry ? ReadMp4Bytes(stream, entry->start, entry->end) : std::vector<uint8_t>();
}

std::vector<int32_t> ReadDelays(ISourceStream* stream, const Mp4Box& tables, size_t sample_count) {
  std::vector<int32_t> delays;
  const auto table = FindMp4Box(stream, tables, {"ctts"});
  if (!table) return delays;
  const std::vector<uint8_t> data = ReadMp4Bytes(stream, table->data, table->end);
  // Pairs of a count and the delay of so many samples.
  for (size_t at = 8; at + 8 <= data.size() && delays.size() < sample_count; at += 8) {
    const size_t count =
        std::min<size_t>(zenmo::ReadBigEndian<uint32_t>(&data[at]), sample_count - delays.size());
    delays.insert(delays.end(), count,
                  static_cast<int32_t>(zenmo::ReadBigEndian<uint32_t>(&data[at + 4])));
  }
  return delays;
}

// Units a second, of a movie ("mvhd") or of a track's medium ("mdhd"): both heads begin alike.
// 1 where none is told.
int64_t ReadTimeScale(ISourceStream* stream, const Mp4Box& parent,
                      std::initializer_list<std::string_view> path) {
  const auto head = FindMp4Box(stream, parent, path);
  const std::vector<uint8_t> data =
      head ? ReadMp4Bytes(stream, head->data, head->end) : std::vector<uint8_t>();
  const size_t place = !data.empty() && data[0] == 1 ? 20 : 12;
  if (data.size() < place + 4) return 1;
  return std::max<int64_t>(zenmo::ReadBigEndian<uint32_t>(&data[place]), 1);
}

// Empty edits delay the track, and the first other one tells where it begins. What further
// ones would leave out or repeat is played as it is stored.
int64_t ReadOrigin(ISourceStream* stream, const Mp4Box& movie, const Mp4Box& track) {
  const auto list = FindMp4Box(stream, track, {"edts", "elst"});
  if (!list) return 0;
  const std::vector<uint8_t> data = ReadMp4Bytes(stream, list->data, list->end);
  const bool is_long = !data.empty() && data[0] == 1;
  const size_t number = is_long ? 8 : 4;
  int64_t delay = 0;   // in the movie's unit
  int64_t begin = -1;  // in the track's, and negative for an empty edit
  // A duration, the begin, and a speed of four bytes.
  for (size_t at = 8; begin < 0 && at + 2 * number <= data.size(); at += 2 * number + 4) {
    const uint8_t* edit = &data[at];
    begin = is_long ? zenmo::ReadBigEndian<int64_t>(edit + number)
                    : zenmo::ReadBigEndian<int32_t>(edit + number);
    const uint64_t duration =
        is_long ? zenmo::ReadBigEndian<uint64_t>(edit) : zenmo::ReadBigEndian<uint32_t>(edit);
    if (begin < 0) delay += static_cast<int64_t>(std::min<uint64_t>(duration, UINT32_MAX));
  }
  if (delay > 0) {
    delay = Scale(delay, ReadTimeScale(stream, track, {"mdia", "mdhd"}),
                  ReadTimeScale(stream, movie, {"mvhd"}));
  }
  return std::clamp<int64_t>(begin, 0, kLargestTime) - std::min(delay, kLargestTime);
}

}  // namespace

std::optional<Mp4Tables> Mp4Tables::Read(ISourceStream* stream, const Mp4Box& movie,
                                         const Mp4Box& track, int sample_count) {
  const auto tables = FindMp4Box(stream, track, {"mdia", "minf", "stbl"});
  if (!tables) return std::nullopt;
  Mp4Tables read{ReadSampleEntry(stream, *tables), ReadDelays(stream, *tables, sample_count),
                 ReadOrigin(stream, movie, track)};
  return read.sample_entry.empty() ? std::nullopt : std::make_optional(std::move(read));
}

std::map<uint32_t, Mp4Box> FindMp4Tracks(ISourceStream* stream, const Mp4Box& movie) {
  std::map<uint32_t, Mp4Box> tracks;
  for (auto box = ReadMp4Box(stream, movie, movie.data); box;
       box = ReadMp4Box(stream, movie, box->end)) {
    if (box->type == "trak") tracks.emplace(ReadTrackId(stream, *box), *box);
  }
  return tracks;
}

}  // namespace playcore
