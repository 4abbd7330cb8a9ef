#include "playcore/formats/dsd/disc/sacd_audio_sector.h"

#include "common/big_endian.h"

namespace playcore {
namespace {

constexpr int kAudioData = 2;  // other types are padding and supplementary data

}  // namespace

// A byte of counts, two bytes about each packet, a time code for each frame that starts here,
// and then the packets.
bool SacdAudioSector::Load(const SacdSectors& sectors, int64_t sector) {
  Clear();
  if (!sectors.ReadOne(sector, bytes_.data())) return false;
  const int packet_count = bytes_[0] >> 5;
  const int frame_count = bytes_[0] >> 2 & 7;
  const bool is_dst = bytes_[0] & 1;

  const int time_size = is_dst ? 4 : 3;
  size_t time = 1 + 2 * packet_count;
  size_t position = time + time_size * frame_count;
  for (int i = 0; i < packet_count; ++i) {
    const auto info = zenmo::ReadBigEndian<uint16_t>(&bytes_[1 + 2 * i]);
    const size_t length = info & 0x7FF;
    if ((info >> 11 & 7) == kAudioData) {
      const bool fits = position + length <= bytes_.size();
      const bool starts_frame = info >> 15 != 0;
      packets_[count_++] = {
          .starts_frame = starts_frame,
          .time = starts_frame ? (bytes_[time] * 60 + bytes_[time + 1]) * 75 + bytes_[time + 2] : 0,
          .is_dst = is_dst,
          .is_broken = !fits,
          .bytes = fits ? std::span(bytes_).subspan(position, length) : std::span<uint8_t>()};
      if (starts_frame) time += time_size;
    }
    position += length;
  }
  return true;
}

}  // namespace playcore
