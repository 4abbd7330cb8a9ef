// A block of memory as a byte stream.
#pragma once

#include "common/unknown.h"
#include "playcore/include/source_stream.h"

namespace playcore {

// The block belongs to the creator and outlives the stream. Reads never wait,
// so Abort stops none.
class MemoryStream : public zenmo::Implements<ISourceStream> {
 public:
  MemoryStream(const void* data, int64_t size)
      : data_(static_cast<const uint8_t*>(data)), size_(size) {}

  HRESULT Abort() override { return S_OK; }
  HRESULT ClearAbort() override { return S_OK; }
  HRESULT GetSize(int64_t* size) override;
  HRESULT GetPosition(int64_t* position) override;
  HRESULT IsEOF(bool* eof) override;
  // E_FAIL at the end, and `*read` stays as it was.
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override;
  // A negative position fails, but counts until the next Seek.
  HRESULT Seek(int64_t position) override;

 private:
  const uint8_t* const data_;
  const int64_t size_;
  int64_t position_ = 0;
};

}  // namespace playcore
