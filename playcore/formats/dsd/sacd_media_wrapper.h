// A byte stream as the medium of a DSD reader.
#pragma once

#include <utility>

#include "platform/base/ref_counted.h"
#include "playcore/common/read_fully.h"
#include "playcore/formats/dsd/sacd_media.h"
#include "playcore/include/source_stream.h"

namespace playcore {

// Passes the calls of a medium on to a stream. The position is the stream's own, so whoever else
// moves the stream moves the medium too.
class SACDMediaWrapper : public sacd_media_t {
 public:
  SACDMediaWrapper(scoped_refptr<ISourceStream> stream, SuperCDMediaKind kind)
      : sacd_media_t(kind), stream_(std::move(stream)) {}

  // A negative position is refused before it reaches the stream.
  bool Seek(int64_t position) override { return position >= 0 && stream_->Seek(position) == S_OK; }
  int64_t Position() override {
    int64_t position = 0;
    stream_->GetPosition(&position);
    return position;
  }
  int64_t Size() override {
    int64_t size = 0;
    stream_->GetSize(&size);
    return size;
  }
  int64_t Read(void* buffer, int64_t count) override {
    uint32_t read = 0;
    // The status is not passed on: a failure shows only as a count that falls short, which ReadAll
    // turns into false.
    ReadFully(stream_.get(), buffer, static_cast<uint32_t>(count), &read);
    return read;
  }

 private:
  const scoped_refptr<ISourceStream> stream_;
};

}  // namespace playcore
