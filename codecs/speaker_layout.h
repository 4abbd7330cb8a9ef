// The player's speakers as FFmpeg names them.
#pragma once

#include "platform/ffmpeg/ffmpeg.h"
#include "platform/graph/pcm_type.h"

namespace codecs {

// That of a channel mask which names so many speakers; else what the player means by so
// many channels. FFmpeg's own choice, which differs for three and four, comes last.
inline AVChannelLayout LayoutOf(int channels, uint64_t speakers = 0) {
  for (const uint64_t mask : {speakers, uint64_t{SpeakerMask(channels)}}) {
    AVChannelLayout layout = {};
    if (av_channel_layout_from_mask(&layout, mask) == 0 && layout.nb_channels == channels) {
      return layout;
    }
  }
  AVChannelLayout usual = {};
  av_channel_layout_default(&usual, channels);
  return usual;
}

// 0 for a layout that no channel mask of a wave format tells.
inline uint32_t SpeakersOf(const AVChannelLayout& layout) {
  const bool has_mask = layout.order == AV_CHANNEL_ORDER_NATIVE && layout.u.mask <= 0x3FFFF;
  return has_mask ? static_cast<uint32_t>(layout.u.mask) : 0;
}

}  // namespace codecs
