#include "playcore/sources/source_stream_wrapper.h"

#include "playcore/include/super_cd_stream.h"

namespace playcore {

HRESULT SourceStreamWrapper::NonDelegatingQueryInterface(REFIID iid, void** out) {
  if (iid == ISuperCDStream::kIid) return stream_->QueryInterface(iid, out);
  return ImplementsOn::NonDelegatingQueryInterface(iid, out);
}

void SourceStreamWrapper::CutOff() {
  std::lock_guard hold(aborting_);
  if (!cut_off_.exchange(true)) stream_->Abort();
}

HRESULT SourceStreamWrapper::Abort() {
  std::lock_guard hold(aborting_);
  aborted_ = true;
  return cut_off_ ? E_ABORT : stream_->Abort();
}

HRESULT SourceStreamWrapper::ClearAbort() {
  std::lock_guard hold(aborting_);
  aborted_ = false;
  return cut_off_ ? E_ABORT : stream_->ClearAbort();
}

HRESULT SourceStreamWrapper::GetSize(int64_t* size) {
  return cut_off_ ? E_ABORT : stream_->GetSize(size);
}

HRESULT SourceStreamWrapper::GetPosition(int64_t* position) {
  return cut_off_ ? E_ABORT : stream_->GetPosition(position);
}

HRESULT SourceStreamWrapper::IsEOF(bool* eof) { return cut_off_ ? E_ABORT : stream_->IsEOF(eof); }

HRESULT SourceStreamWrapper::Read(void* buffer, uint32_t length, uint32_t* read) {
  std::lock_guard hold(reading_);
  if (cut_off_) return E_ABORT;
  const HRESULT result = stream_->Read(buffer, length, read);
  // A short read at the end fails, too, and so does one that a stop or a seek has aborted.
  bool at_end = false;
  last_read_failed_ =
      FAILED(result) && !cut_off_ && !aborted_ && SUCCEEDED(stream_->IsEOF(&at_end)) && !at_end;
  return result;
}

HRESULT SourceStreamWrapper::Seek(int64_t position) {
  std::lock_guard hold(reading_);
  return cut_off_ ? E_ABORT : stream_->Seek(position);
}

}  // namespace playcore
