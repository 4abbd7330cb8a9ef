#include "nettrans/file_transport/streams/file_source_stream.h"

namespace zenmo_p2p {

FileSourceStream::FileSourceStream(const wchar_t* path, void* key, HRESULT* result)
    : file_(CreateEncryptedFile(key)) {
  const bool opened = file_->Open(base::FilePath(path));
  if (result) *result = opened ? S_OK : E_FAIL;
}

HRESULT FileSourceStream::Abort() {
  aborted_ = true;
  return S_OK;
}

HRESULT FileSourceStream::ClearAbort() {
  aborted_ = false;
  return S_OK;
}

HRESULT FileSourceStream::GetSize(int64_t* size) {
  if (!size) return E_POINTER;
  *size = file_->Size();
  return S_OK;
}

HRESULT FileSourceStream::GetPosition(int64_t* position) {
  if (!position) return E_POINTER;
  *position = position_;
  return S_OK;
}

HRESULT FileSourceStream::IsEOF(bool* eof) {
  if (!eof) return E_POINTER;
  *eof = position_ >= file_->Size();
  return S_OK;
}

HRESULT FileSourceStream::Read(void* buffer, uint32_t length, uint32_t* read) {
  if (read) *read = 0;
  if (aborted_) return S_FALSE;
  const int64_t count = buffer ? file_->ReadAt(buffer, length, position_) : -1;
  if (count < 0) return E_FAIL;
  position_ += count;
  if (read) *read = static_cast<uint32_t>(count);
  return count == length ? S_OK : E_FAIL;
}

HRESULT FileSourceStream::Seek(int64_t position) {
  if (position == position_) return S_OK;
  if (position < 0 || !file_->is_open()) return E_FAIL;
  position_ = position;
  return S_OK;
}

}  // namespace zenmo_p2p
