// What the Windows Media clients need of an ASF header: the sizes, and which streams to ask for.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace playcore {

inline constexpr int kUnlimitedBandwidth = INT32_MAX;
// The header object without the objects in it.
inline constexpr size_t kEmptyAsfHeaderSize = 30;

struct AsfFileProperties {
  int64_t file_size;  // 0 when unknown, as in a broadcast
  size_t packet_size;
};

struct AsfStream {
  int number() const { return flags & 0x7F; }

  uint16_t flags;
  int64_t bit_rate = 0;
  bool chosen = false;  // one of each kind at most
};

struct AsfHeader {
  // Audio first, then video.
  std::vector<AsfStream> AllStreams() const;

  AsfFileProperties properties;
  std::vector<AsfStream> audio;
  std::vector<AsfStream> video;
};

// Nothing when they are missing or cut short, or tell a packet size that can't be.
std::optional<AsfFileProperties> FindFileProperties(std::string_view header);

// Chooses the best video that leaves room for audio within the bandwidth (bit/s; 0 is
// unlimited), then the best audio that fits. Nothing for a damaged header, or when no stream fits.
std::optional<AsfHeader> ParseAsfHeader(std::string_view header,
                                        int bandwidth = kUnlimitedBandwidth);

}  // namespace playcore
