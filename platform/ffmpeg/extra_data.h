// What a decoder has to know before its first packet.
#pragma once

#include <algorithm>
#include <span>

#include "platform/ffmpeg/ffmpeg.h"

namespace ffmpeg {

// Gives a copy to a codec's context or parameters, which have none yet. No data stay none: some
// decoders take an empty block for a broken header. False without memory.
template <class Holder>
bool SetExtraData(Holder* holder, std::span<const uint8_t> data) {
  if (data.empty()) return true;
  holder->extradata = static_cast<uint8_t*>(av_mallocz(data.size() + AV_INPUT_BUFFER_PADDING_SIZE));
  if (!holder->extradata) return false;
  std::ranges::copy(data, holder->extradata);
  holder->extradata_size = static_cast<int>(data.size());
  return true;
}

}  // namespace ffmpeg
