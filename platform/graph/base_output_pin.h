// The base of output pins that deliver samples.
#pragma once

#include "platform/graph/base_pin.h"

namespace base_classes_port {

// Buffers come from the partner's allocator, or from an own one when the
// partner has none or DecideBufferSize can't settle on it. They are there while
// the pin is active. Without a partner Active and Inactive do nothing and
// succeed.
//
// The Deliver calls belong to the streaming thread, but for the two flush calls,
// which any thread makes. All answer VFW_E_NOT_CONNECTED without a partner.
class BaseOutputPin : public BasePin {
 public:
  BaseOutputPin(const char* name, BaseFilter* filter, base::Lock* lock, HRESULT* result,
                const wchar_t* pin_name);

  // Calls SetProperties with what the data needs; `requested` holds what the
  // partner asked for.
  virtual HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) = 0;
  // Chooses the allocator and tells the partner.
  virtual HRESULT DecideAllocator(IMemInputPin* partner, IMemAllocator** out);
  // Makes the own one.
  virtual HRESULT InitAllocator(IMemAllocator** out);

  // Waits for a free buffer; fails when the pin becomes inactive.
  virtual HRESULT GetDeliveryBuffer(IMediaSample** out);
  // S_FALSE: the receiver wants no more.
  virtual HRESULT Deliver(IMediaSample* sample);
  virtual HRESULT DeliverEndOfStream();
  virtual HRESULT DeliverBeginFlush();
  virtual HRESULT DeliverEndFlush();
  virtual HRESULT DeliverNewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate);

  HRESULT CheckConnect(IPin* partner) override;
  HRESULT CompleteConnect(IPin* partner) override;
  HRESULT BreakConnect() override;
  HRESULT Active() override;
  HRESULT Inactive() override;

  // Nothing flows into an output pin: E_UNEXPECTED.
  HRESULT EndOfStream() override { return E_UNEXPECTED; }
  HRESULT BeginFlush() override { return E_UNEXPECTED; }
  HRESULT EndFlush() override { return E_UNEXPECTED; }

 protected:
  IMemAllocator* allocator() const { return allocator_.get(); }

 private:
  scoped_refptr<IMemInputPin> input_pin_;
  scoped_refptr<IMemAllocator> allocator_;
};

}  // namespace base_classes_port
