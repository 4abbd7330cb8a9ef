// Silent MPEG audio for tests.
#pragma once

#include <algorithm>
#include <string>

#include "playcore/formats/mp3/mpeg_audio_header.h"

namespace test {

// `count` frames with this header: "\xFF\xFB\x90\x04" is Layer III of MPEG-1 with
// 128 kbit/s at 44.1 kHz.
inline std::string SilentFrames(const char* header_bytes, int count) {
  playcore::MpegAudioHeader header;
  std::copy_n(header_bytes, sizeof(header.raw), header.raw);
  std::string frame(header_bytes, sizeof(header.raw));
  frame.resize(header.FrameBytes());
  std::string frames;
  while (count-- > 0) frames += frame;
  return frames;
}

}  // namespace test
