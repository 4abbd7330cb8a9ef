// A read-ahead window of 64 KB, so that the many small reads of a container
// cost one read of the source, and short ways back cost none.
#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

#include "common/unknown.h"
#include "playcore/include/source_stream.h"

namespace playcore {

// The window itself. A derived class supplies the source. One thread at a time
// uses it.
class StreamCache {
 public:
  static constexpr int32_t kCapacity = 65536;

  virtual ~StreamCache() = default;

  int64_t position() const { return position_; }

  // E_FAIL unless all bytes come, but what comes is delivered and counted: the
  // end of the source gives a failure with a count. After a failure of the
  // source the count is 0 and the position stays.
  HRESULT Read(void* buffer, uint32_t size, uint32_t* read);
  // E_FAIL when the source doesn't reach the position; the old one stays then.
  HRESULT Seek(int64_t position);

 protected:
  // At the source's own position, which it moves. Returns how many bytes came,
  // fewer only at the end; negative for a failure.
  virtual int64_t RawRead(void* buffer, int64_t size) = 0;
  // Returns the position reached, or a negative number.
  virtual int64_t RawSeek(int64_t position) = 0;
  virtual int64_t RawSize() = 0;

 private:
  int64_t ReadSource(void* buffer, int64_t size, int64_t position);

  int64_t position_ = 0;  // of the next byte handed out
  std::vector<uint8_t> buffer_ = std::vector<uint8_t>(kCapacity);
  int64_t offset_ = 0;  // of that byte in the buffer
  int64_t fill_ = 0;
  // False after a failed read: the source may stand anywhere.
  bool source_in_place_ = true;
};

// A byte stream over such a window. `Interface` is ISourceStream, or has it for
// its parent.
template <class Interface>
class CachedStream : public zenmo::Implements<Interface>, protected StreamCache {
 public:
  using zenmo::Implements<Interface>::Implements;

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override {
    if (!out || iid != ISourceStream::kIid) {
      return zenmo::Implements<Interface>::NonDelegatingQueryInterface(iid, out);
    }
    this->template Answer<ISourceStream>(this, out);
    return S_OK;
  }

  HRESULT Abort() override {
    aborted_ = true;
    return S_OK;
  }
  HRESULT ClearAbort() override {
    aborted_ = false;
    return S_OK;
  }
  HRESULT GetSize(int64_t* size) override {
    if (!size) return E_POINTER;
    *size = RawSize();
    return S_OK;
  }
  HRESULT GetPosition(int64_t* position) override {
    if (!position) return E_POINTER;
    *position = this->position();
    return S_OK;
  }
  HRESULT IsEOF(bool* eof) override {
    if (!eof) return E_POINTER;
    *eof = position() >= RawSize();
    return S_OK;
  }
  // An aborted stream answers S_FALSE and a count of 0.
  HRESULT Read(void* buffer, uint32_t length, uint32_t* read) override {
    uint32_t ignored;
    if (!read) read = &ignored;
    *read = 0;
    return aborted_ ? S_FALSE : StreamCache::Read(buffer, length, read);
  }
  HRESULT Seek(int64_t position) override { return StreamCache::Seek(position); }

 private:
  std::atomic<bool> aborted_{false};
};

}  // namespace playcore
