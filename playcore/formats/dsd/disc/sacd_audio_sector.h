// One sector of an SACD's sound, cut into its audio packets.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "playcore/formats/dsd/disc/sacd_sectors.h"

namespace playcore {

class SacdAudioSector {
 public:
  struct Packet {
    bool starts_frame = false;
    int time = 0;  // of that frame, in 1/75 s from the beginning of its area
    bool is_dst = false;
    bool is_broken = false;  // it claims bytes behind the sector's end, and has none
    std::span<const uint8_t> bytes;
  };

  SacdAudioSector() = default;
  SacdAudioSector(const SacdAudioSector&) = delete;
  SacdAudioSector& operator=(const SacdAudioSector&) = delete;

  // False when the sector can't be read; it has no packets then.
  bool Load(const SacdSectors& sectors, int64_t sector);
  void Clear() { next_ = count_ = 0; }

  // The packets that are left, in their order.
  bool empty() const { return next_ == count_; }
  const Packet& front() const { return packets_[next_]; }
  void pop_front() { ++next_; }

 private:
  std::array<uint8_t, kSacdSectorSize> bytes_;
  std::array<Packet, 7> packets_;
  int count_ = 0;
  int next_ = 0;
};

}  // namespace playcore
