/*
 * Gives a player an open file as a stream. The position is kept here and passed along with each
 * read, so Seek only stores a number.
 */
#include "descriptor_stream.h"

#include <sys/stat.h>

HRESULT DescriptorStream::GetSize(int64_t* size) {
  struct stat status;
  if (fstat(file_.get(), &status) != 0) return E_FAIL;
  *size = status.st_size;
  return S_OK;
}

HRESULT DescriptorStream::GetPosition(int64_t* position) {
  *position = position_;
  return S_OK;
}

HRESULT DescriptorStream::IsEOF(bool* eof) {
  // If the size can't be had it stays 0, and `eof` is true beside the error.
  int64_t size = 0;
  HRESULT result = GetSize(&size);
  *eof = position_ >= size;
  return result;
}

HRESULT DescriptorStream::Read(void* buffer, uint32_t length, uint32_t* read) {
  *read = 0;
  if (aborted_) return S_FALSE;
  int64_t count = base::ReadFullyAt(file_.get(), buffer, length, position_);
  // Fewer bytes than asked for, even none at the end, are still S_OK; `read` tells how many came.
  if (count < 0) return E_FAIL;
  position_ += count;
  *read = static_cast<uint32_t>(count);
  return S_OK;
}

HRESULT DescriptorStream::Seek(int64_t position) {
  if (position < 0) return E_INVALIDARG;
  position_ = position;
  return S_OK;
}
