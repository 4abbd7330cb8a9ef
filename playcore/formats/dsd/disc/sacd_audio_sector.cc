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

  size_t position = 1 + 2 * packet_count + (is_dst ? 4 : 3) * frame_count;
  for (int i = 0; i < packet_count; ++i) {
    const auto info = zenmo::ReadBigEndian<uint16_t>(&bytes_[1 + 2 * i]);
    const size_t length = info & 0x7FF;
    if ((info >> 11 & 7) == kAudioData) {
      const bool fits = position + length <= bytes_.size();
      packets_[count_++] = {
          .starts_frame = info >> 15 != 0,
          .is_dst = is_dst,
          .is_broken = !fits,
          .bytes = fits ? std::span(bytes_).subspan(position, length) : std::span<uint8_t>()};
    }
    position += length;
  }
  return true;
}

}  // namespace playcore
