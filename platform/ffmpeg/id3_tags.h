// The tags that may stand in front of a file of any format.
#pragma once

extern "C" {
#include <libavformat/avio.h>
}

#include <cstdint>
#include <cstring>

namespace ffmpeg {

// Of four bytes with seven bits each.
inline int64_t Id3Size(const unsigned char* bytes) {
  int64_t size = 0;
  for (int i = 0; i < 4; ++i) size = size << 7 | (bytes[i] & 0x7F);
  return size;
}

// Where the data behind them begins. It moves the context's position.
inline int64_t SkipId3Tags(AVIOContext* io) {
  int64_t at = 0;
  unsigned char head[10];
  while (avio_seek(io, at, SEEK_SET) == at && avio_read(io, head, 10) == 10 &&
         std::memcmp(head, "ID3", 3) == 0) {
    const bool has_footer = head[5] & 0x10;
    at += 10 + Id3Size(&head[6]) + (has_footer ? 10 : 0);
  }
  return at;
}

}  // namespace ffmpeg
