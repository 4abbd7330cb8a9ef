// The tags that may stand in front of a file of any format.
#pragma once

extern "C" {
#include <libavformat/avio.h>
}

#include <cstdint>
#include <cstring>

namespace ffmpeg {

// Where the data behind them begins. It moves the context's position.
inline int64_t SkipId3Tags(AVIOContext* io) {
  int64_t at = 0;
  unsigned char head[10];
  while (avio_seek(io, at, SEEK_SET) == at && avio_read(io, head, 10) == 10 &&
         std::memcmp(head, "ID3", 3) == 0) {
    const bool has_footer = head[5] & 0x10;
    int64_t size = 0;
    for (int i = 6; i < 10; ++i) size = size << 7 | (head[i] & 0x7F);
    at += 10 + size + (has_footer ? 10 : 0);
  }
  return at;
}

}  // namespace ffmpeg
