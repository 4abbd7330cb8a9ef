/*
 * Turns an extractor's error texts into the answers of a stream: the raw calls give -1, and
 * CachedStream does the rest. An abort goes to the extractor too, which may be waiting or
 * unpacking.
 */
#include "playcore/sources/archive/streams/archive_stream.h"

#include <algorithm>

namespace playcore {

scoped_refptr<ArchiveStream> ArchiveStream::Open(std::shared_ptr<fex_t> extractor) {
  if (!extractor || extractor->Stat()) return nullptr;
  return scoped_refptr<ArchiveStream>(new ArchiveStream(std::move(extractor)));
}

HRESULT ArchiveStream::Abort() {
  extractor_->SetAborted(true);
  return CachedStream::Abort();
}

HRESULT ArchiveStream::ClearAbort() {
  extractor_->SetAborted(false);
  return CachedStream::ClearAbort();
}

// A read that the abort has cut short answers like those that come after it.
HRESULT ArchiveStream::Read(void* buffer, uint32_t length, uint32_t* read) {
  uint32_t count = 0;
  const HRESULT result = CachedStream::Read(buffer, length, &count);
  if (read) *read = count;
  // S_FALSE needs an aborted extractor and no bytes; a failure that still brought some keeps its
  // code.
  return FAILED(result) && count == 0 && extractor_->is_aborted() ? S_FALSE : result;
}

int64_t ArchiveStream::RawRead(void* buffer, int64_t size) {
  // The extractor counts in 32 bits, so a larger request is answered in part.
  auto count = static_cast<int32_t>(std::min<int64_t>(size, INT32_MAX));
  return extractor_->ReadAvail(buffer, &count) ? -1 : count;
}

int64_t ArchiveStream::RawSeek(int64_t position) {
  return extractor_->SeekInEntry(position) ? -1 : position;
}

}  // namespace playcore
