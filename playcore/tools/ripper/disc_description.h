// What a host is told about an audio CD.
#pragma once

#include <vector>

#include "platform/cdrom/drive.h"
#include "playcore/include/cd_catcher.h"

namespace playcore {

inline constexpr int kCdSampleRate = 44100;
inline constexpr int kCdChannels = 2;
inline constexpr int kCdBitsPerSample = 16;

class DiscDescription {
 public:
  explicit DiscDescription(const cdrom::TableOfContents& table);
  DiscDescription(const DiscDescription&) = delete;
  DiscDescription& operator=(const DiscDescription&) = delete;

  // Points into this object.
  const CDDiscInfo& info() const { return info_; }

 private:
  std::vector<CDTrackInfo> tracks_;
  std::vector<int64_t> starts_;
  CDDiscInfo info_;
};

}  // namespace playcore
