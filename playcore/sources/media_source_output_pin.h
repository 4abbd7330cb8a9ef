// The pin of MediaSource. Splitters read through it, each on its own thread.
#pragma once

#include "platform/graph/base_pin.h"
#include "playcore/include/fault_translator.h"
#include "playcore/include/source_stream.h"

namespace playcore {

class MediaSourceOutputPin
    : public zenmo::ImplementsOn<base_classes_port::BasePin, IAsyncReader, IFaultTranslator> {
 public:
  MediaSourceOutputPin(base_classes_port::BaseFilter* filter, base::Lock* lock, HRESULT* result);

  // Once, with the own_unknown() of a stream whose outer object is this pin.
  HRESULT SetStream(IUnknown* stream_owner);
  ISourceStream* stream() { return stream_; }

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override;

  HRESULT CheckMediaType(const MediaType* type) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  // A partner that doesn't ask for IAsyncReader while it connects is refused.
  HRESULT CheckConnect(IPin* partner) override;
  HRESULT CompleteConnect(IPin* partner) override;
  HRESULT BreakConnect() override;

  // IAsyncReader. Only the Sync reads are offered; one that delivers fewer
  // bytes than wanted answers S_FALSE, or with the stream's failure.
  HRESULT RequestAllocator(IMemAllocator* preferred, AllocatorProperties* requested,
                           IMemAllocator** out) override;
  HRESULT Request(IMediaSample* sample, uintptr_t context) override { return E_NOTIMPL; }
  HRESULT WaitForNext(DWORD timeout, IMediaSample** sample, uintptr_t* context) override {
    return E_NOTIMPL;
  }
  HRESULT SyncReadAligned(IMediaSample* sample) override;
  HRESULT SyncRead(LONGLONG position, LONG length, BYTE* buffer) override;
  HRESULT Length(LONGLONG* total, LONGLONG* available) override;

  // Of both interfaces: a read that waits returns, and others may follow.
  HRESULT BeginFlush() override { return stream_->Abort(); }
  HRESULT EndFlush() override { return stream_->ClearAbort(); }

  // IFaultTranslator
  bool RunTranslated(const std::function<void()>& work) override;

 private:
  HRESULT ReadAt(int64_t position, void* buffer, uint32_t length, uint32_t* read);

  MediaType type_;
  bool reader_wanted_ = false;  // by the partner of the connection under way
  // A reference to the stream's face would count on the pin, which then never
  // went. The owner keeps the stream.
  ISourceStream* stream_ = nullptr;
  scoped_refptr<IUnknown> stream_owner_;
};

}  // namespace playcore
