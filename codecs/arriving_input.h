// A stream that is still arriving, as libavformat should see it.
#pragma once

#include <functional>
#include <memory>

#include "platform/base/ref_counted.h"
#include "playcore/include/source_stream.h"

namespace codecs {

// It has the operations that ffmpeg::ReadFrom calls. One thread uses it at a time.
class ArrivingInput {
 public:
  // Null for a stream that never has to wait.
  static std::unique_ptr<ArrivingInput> For(scoped_refptr<ISourceStream> stream);

  bool HasAllArrived();

  // Gives what has arrived, and waits only when that is nothing.
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read);
  // The stream moves with the next read, and that fails if it can't.
  HRESULT Seek(int64_t position);
  HRESULT GetSize(int64_t* size);
  HRESULT IsEOF(bool* eof);

  // During the search the data seems to end where it has arrived. So no read waits, and
  // the stream neither asks its sender for another part nor drops one.
  void SearchArrivedPart(const std::function<void()>& search);

 private:
  ArrivingInput() = default;

  int64_t ArrivedFrom(int64_t position);

  scoped_refptr<ISourceStream> stream_;
  scoped_refptr<ISourceStreamBuffering> buffering_;
  int64_t position_ = 0;
  int64_t search_end_ = -1;  // negative outside a search
};

}  // namespace codecs
