// An entry of an archive as the stream that tells how long its sound is.
#pragma once

#include "playcore/sources/archive/extractors/fex.h"
#include "playcore/sources/archive/streams/cache_registry.h"
#include "playcore/sources/stream_cache.h"

namespace playcore {

// Keeps what it unpacks, since such a look goes back and forth, and each way back would begin at
// the entry's start, or at that of a solid archive.
class EntryProbe : public CachedStream<ISourceStream> {
 public:
  // Over the extractor's current entry, of which nothing has been read. `*budget` is how many
  // bytes may be read in all; each read lowers it, and fails when it is used up. Both outlive the
  // stream.
  EntryProbe(fex_t* extractor, int64_t* budget)
      : CachedStream(nullptr), extractor_(*extractor), budget_(*budget) {}

 private:
  int64_t RawRead(void* buffer, int64_t size) override;
  // The unpacking waits for the read.
  int64_t RawSeek(int64_t position) override {
    return position > extractor_.size() ? -1 : next_ = position;
  }
  int64_t RawSize() override { return extractor_.size(); }

  bool UnpackTo(int64_t end);

  fex_t& extractor_;
  int64_t& budget_;
  Cache unpacked_{{}, base::CreateNamelessFile()};
  int64_t unpacked_size_ = 0;
  int64_t next_ = 0;  // the position of the next read
};

}  // namespace playcore
