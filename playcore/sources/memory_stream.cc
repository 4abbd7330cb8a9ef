/*
 * Serves a fixed block of memory through one position, which Seek sets even when it is out of
 * range, so Read itself refuses a position outside the block.
 */
#include "playcore/sources/memory_stream.h"

#include <algorithm>
#include <cstring>

namespace playcore {

HRESULT MemoryStream::GetSize(int64_t* size) {
  if (!size) return E_POINTER;
  *size = size_;
  return S_OK;
}

HRESULT MemoryStream::GetPosition(int64_t* position) {
  if (!position) return E_POINTER;
  *position = position_;
  return S_OK;
}

HRESULT MemoryStream::IsEOF(bool* eof) {
  if (!eof) return E_POINTER;
  *eof = position_ >= size_;
  return S_OK;
}

// A short read is still S_OK: of 10 bytes at position 8, a request for 100 gives min(2, 100) = 2.
HRESULT MemoryStream::Read(void* buffer, uint32_t length, uint32_t* read) {
  if (!buffer || !read || position_ < 0 || position_ >= size_) return E_FAIL;
  *read = static_cast<uint32_t>(std::min<int64_t>(size_ - position_, length));
  memcpy(buffer, data_ + position_, *read);
  position_ += *read;
  return S_OK;
}

HRESULT MemoryStream::Seek(int64_t position) {
  position_ = position;
  return position < 0 ? E_FAIL : S_OK;
}

}  // namespace playcore
