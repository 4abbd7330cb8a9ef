/*
 * Serves byte ranges of one stream to the filter downstream, and lends the stream's own interfaces
 * to whoever asks the pin. SetStream has to succeed before any read, since ReadAt and Length use
 * stream_ unchecked. Connecting runs through CheckConnect, the partner's query and
 * CompleteConnect, which share reader_wanted_. SyncRead and SyncReadAligned both end in ReadAt,
 * which moves the stream's one position and then reads from there.
 */
#include "playcore/sources/media_source_output_pin.h"

#include <algorithm>

#include "platform/graph/mem_allocator.h"
#include "playcore/common/read_fully.h"
#include "playcore/common/structured_exception.h"

namespace playcore {

MediaSourceOutputPin::MediaSourceOutputPin(base_classes_port::BaseFilter* filter, base::Lock* lock,
                                           HRESULT* result)
    : ImplementsOn("AsyncReaderOutputPin", filter, lock, result, L"", PinDirection::kOutput) {
  type_.major_type = MEDIATYPE_Stream;
  type_.subtype = MEDIATYPE_Midi;
}

HRESULT MediaSourceOutputPin::SetStream(IUnknown* stream_owner) {
  if (stream_) return E_UNEXPECTED;
  if (!stream_owner) return E_POINTER;
  auto stream = zenmo::Query<ISourceStream>(stream_owner);
  if (!stream) return E_NOINTERFACE;
  stream_ = stream.get();
  stream_owner_ = stream_owner;
  // What is still arriving may be of any kind.
  if (zenmo::Query<ISourceStreamBuffering>(stream_owner)) type_.subtype = GUID_NULL;
  return S_OK;
}

HRESULT MediaSourceOutputPin::NonDelegatingQueryInterface(REFIID iid, void** out) {
  // Noted for CompleteConnect. CheckConnect clears it first, so a query from before this attempt
  // doesn't count.
  if (iid == IAsyncReader::kIid) reader_wanted_ = true;
  HRESULT result = ImplementsOn::NonDelegatingQueryInterface(iid, out);
  // The pin's own interfaces win; only what it lacks is asked of the stream, and only once
  // SetStream has run.
  if (result != E_NOINTERFACE || !stream_owner_) return result;
  return stream_owner_->QueryInterface(iid, out);
}

HRESULT MediaSourceOutputPin::CheckMediaType(const MediaType* type) {
  base::AutoLock hold(*filter_lock());
  // A GUID_NULL subtype, which SetStream sets for a buffering stream, matches every subtype; the
  // major type still has to agree.
  bool accepted = type->major_type == type_.major_type &&
                  (type_.subtype == GUID_NULL || type->subtype == type_.subtype);
  return accepted ? S_OK : S_FALSE;
}

HRESULT MediaSourceOutputPin::GetMediaType(int position, MediaType* out) {
  if (position < 0) return E_INVALIDARG;
  if (position > 0) return VFW_S_NO_MORE_ITEMS;
  if (!out) return E_POINTER;
  *out = type_;
  return S_OK;
}

HRESULT MediaSourceOutputPin::CheckConnect(IPin* partner) {
  reader_wanted_ = false;
  return BasePin::CheckConnect(partner);
}

HRESULT MediaSourceOutputPin::CompleteConnect(IPin* partner) {
  return reader_wanted_ ? S_OK : VFW_E_NO_TRANSPORT;
}

HRESULT MediaSourceOutputPin::BreakConnect() {
  reader_wanted_ = false;
  return S_OK;
}

HRESULT MediaSourceOutputPin::RequestAllocator(IMemAllocator* preferred,
                                               AllocatorProperties* requested,
                                               IMemAllocator** out) {
  if (!preferred || !requested || !out) return E_POINTER;
  if (requested->align == 0) requested->align = 1;
  AllocatorProperties actual;
  scoped_refptr<IMemAllocator> allocator = preferred;
  HRESULT result = allocator->SetProperties(requested, &actual);
  if (FAILED(result)) {
    // The partner's allocator refused, so one of our own gets the same request; out is set only
    // when one of the two agreed.
    result = S_OK;
    allocator =
        zenmo::Make<base_classes_port::MemAllocator>("Base memory allocator", nullptr, &result);
    if (SUCCEEDED(result)) result = allocator->SetProperties(requested, &actual);
  }
  if (SUCCEEDED(result)) *out = allocator.Detach();
  return result;
}

HRESULT MediaSourceOutputPin::SyncReadAligned(IMediaSample* sample) {
  if (!sample) return E_POINTER;
  BYTE* buffer = nullptr;
  REFERENCE_TIME start = 0, stop = 0;  // byte positions in the place of seconds
  HRESULT result = sample->GetPointer(&buffer);
  if (SUCCEEDED(result)) result = sample->GetTime(&start, &stop);
  if (FAILED(result)) return result;
  start /= kUnitsPerSecond;
  stop /= kUnitsPerSecond;
  // A sample of 4 bytes with times 1 and 9 gets min(8, 4) = 4 bytes; times 5 and 4 give -1,
  // clamped to 0.
  int64_t length = std::clamp<int64_t>(stop - start, 0, sample->GetSize());
  uint32_t read = 0;
  result = ReadAt(start, buffer, static_cast<uint32_t>(length), &read);
  // Set after a failure too: ReadAt zeroes the count first, so a failed Seek leaves an empty
  // sample, not an old length.
  sample->SetActualDataLength(static_cast<LONG>(read));
  return result;
}

HRESULT MediaSourceOutputPin::SyncRead(LONGLONG position, LONG length, BYTE* buffer) {
  if (length < 0) return E_INVALIDARG;
  uint32_t read = 0;
  return ReadAt(position, buffer, static_cast<uint32_t>(length), &read);
}

HRESULT MediaSourceOutputPin::ReadAt(int64_t position, void* buffer, uint32_t length,
                                     uint32_t* read) {
  *read = 0;
  const HRESULT result = stream_->Seek(position);
  return FAILED(result) ? result : ReadFully(stream_, buffer, length, read);
}

bool MediaSourceOutputPin::RunTranslated(const std::function<void()>& work) {
  // Without the namespace this would name the member and call itself without end.
  return playcore::RunTranslated(work);
}

HRESULT MediaSourceOutputPin::Length(LONGLONG* total, LONGLONG* available) {
  if (!total || !available) return E_POINTER;
  HRESULT result = stream_->GetSize(total);
  if (FAILED(result)) return result;
  *available = *total;
  // A stream that still buffers reports what it holds from byte 0 on; for others the total stands.
  auto buffering = zenmo::Query<ISourceStreamBuffering>(stream_owner_);
  return buffering ? buffering->GetBufferedAhead(0, available) : S_OK;
}

}  // namespace playcore
