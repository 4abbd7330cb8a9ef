// Another stream through a read-ahead window.
#pragma once

#include "playcore/common/read_fully.h"
#include "playcore/sources/stream_cache.h"

namespace playcore {

// Nobody else moves the other stream meanwhile, which stands at its beginning at first.
class WindowedStream : public CachedStream<ISourceStream> {
 public:
  explicit WindowedStream(ISourceStream* stream) : CachedStream(nullptr), stream_(stream) {}

  // The other stream's answer once all that was read ahead has been taken.
  HRESULT IsEOF(bool* eof) override {
    int64_t source_position = 0;
    *eof = false;
    const HRESULT result = stream_->GetPosition(&source_position);
    return FAILED(result) || source_position > position() ? result : stream_->IsEOF(eof);
  }

 private:
  // What comes before a failure is worth something.
  int64_t RawRead(void* buffer, int64_t size) override {
    uint32_t count;
    const HRESULT result = ReadFully(stream_.get(), buffer, static_cast<uint32_t>(size), &count);
    if (FAILED(result) && count == 0) return -1;
    return count;
  }
  int64_t RawSeek(int64_t position) override {
    return SUCCEEDED(stream_->Seek(position)) ? position : -1;
  }
  int64_t RawSize() override {
    int64_t size = 0;
    return SUCCEEDED(stream_->GetSize(&size)) ? size : -1;
  }

  const scoped_refptr<ISourceStream> stream_;
};

}  // namespace playcore
