// Walks through the chunks of a DSDIFF file, or through those inside of one.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "common/big_endian.h"
#include "playcore/formats/dsd/dsd_bytes.h"
#include "playcore/formats/dsd/sacd_media.h"

namespace playcore {

struct DsdiffChunk {
  bool Is(const char* name) const { return std::memcmp(id, name, 4) == 0; }
  int64_t size() const { return end - begin; }

  char id[4];
  int64_t begin;  // of what it holds
  int64_t end;
};

//   DsdiffChunks chunks(media, begin, end);
//   for (DsdiffChunk chunk; chunks.Next(&chunk);) ...
class DsdiffChunks {
 public:
  DsdiffChunks(sacd_media_t* media, int64_t begin, int64_t end)
      : media_(media), next_(begin), end_(end) {}

  // Leaves the medium at the chunk's beginning. A chunk never reaches beyond
  // what it is in, whatever size it claims.
  bool Next(DsdiffChunk* chunk) {
    constexpr int kHeaderSize = 12;
    uint8_t header[kHeaderSize];
    if (end_ - next_ < kHeaderSize || !media_->Seek(next_) ||
        !media_->ReadAll(header, kHeaderSize)) {
      return false;
    }
    std::memcpy(chunk->id, header, 4);
    chunk->begin = next_ + kHeaderSize;
    const uint64_t room = end_ - chunk->begin;
    chunk->end = chunk->begin + std::min(zenmo::ReadBigEndian<uint64_t>(header + 4), room);
    next_ = chunk->end + chunk->size() % 2;
    return true;
  }

 private:
  sacd_media_t* const media_;
  int64_t next_;
  const int64_t end_;
};

}  // namespace playcore
