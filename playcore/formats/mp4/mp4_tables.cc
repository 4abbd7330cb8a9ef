#include "playcore/formats/mp4/mp4_tables.h"

#include <algorithm>

#include "common/big_endian.h"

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

}  // namespace

std::optional<Mp4Tables> Mp4Tables::Read(ISourceStream* stream, const Mp4Box& track,
                                         int sample_count) {
  const auto tables = FindMp4Box(stream, track, {"mdia", "minf", "stbl"});
  if (!tables) return std::nullopt;
  Mp4Tables read{ReadSampleEntry(stream, *tables), ReadDelays(stream, *tables, sample_count)};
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
