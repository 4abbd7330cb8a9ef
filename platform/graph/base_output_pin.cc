/*
 * Carries samples and stream events from an output pin to the input pin it is connected to.
 * CheckConnect fetches the partner's sample interface, CompleteConnect settles on an allocator
 * with it, and BreakConnect gives up both. In between, Active and Inactive commit and decommit
 * that allocator. Samples go out through input_pin_, while end of stream, flushes and segments go
 * through the partner that BasePin keeps.
 */
#include "platform/graph/base_output_pin.h"

#include "platform/graph/mem_allocator.h"

namespace base_classes_port {

BaseOutputPin::BaseOutputPin(const char* name, BaseFilter* filter, base::Lock* lock,
                             HRESULT* result, const wchar_t* pin_name)
    : BasePin(name, filter, lock, result, pin_name, PinDirection::kOutput) {}

HRESULT BaseOutputPin::DecideAllocator(IMemInputPin* partner, IMemAllocator** out) {
  if (!partner || !out) return E_POINTER;
  *out = nullptr;
  AllocatorProperties requested;
  // The result isn't looked at, since a partner may have no wishes: BaseInputPin answers E_NOTIMPL
  // and leaves the defaults in place.
  partner->GetAllocatorRequirements(&requested);
  if (requested.align == 0) requested.align = 1;

  HRESULT result = E_FAIL;
  for (bool own : {false, true}) {
    scoped_refptr<IMemAllocator> allocator;
    result = own ? InitAllocator(allocator.Receive()) : partner->GetAllocator(allocator.Receive());
    // Each candidate starts from the partner's wishes again, whatever DecideBufferSize changed for
    // the one before.
    AllocatorProperties properties = requested;
    if (SUCCEEDED(result)) result = DecideBufferSize(allocator.get(), &properties);
    if (SUCCEEDED(result)) result = partner->NotifyAllocator(allocator.get(), FALSE);
    // A failure to get, size or announce the partner's allocator leads on to the own one; if that
    // fails too, its error is the result.
    if (FAILED(result)) continue;
    *out = allocator.Detach();
    return S_OK;
  }
  return result;
}

HRESULT BaseOutputPin::InitAllocator(IMemAllocator** out) {
  if (!out) return E_POINTER;
  *out = zenmo::Make<MemAllocator>("Output pin allocator", nullptr, nullptr).Detach();
  return S_OK;
}

HRESULT BaseOutputPin::GetDeliveryBuffer(IMediaSample** out) {
  return allocator_ ? allocator_->GetBuffer(out) : VFW_E_NO_ALLOCATOR;
}

HRESULT BaseOutputPin::Deliver(IMediaSample* sample) {
  return input_pin_ ? input_pin_->Receive(sample) : VFW_E_NOT_CONNECTED;
}

HRESULT BaseOutputPin::DeliverEndOfStream() {
  return partner() ? partner()->EndOfStream() : VFW_E_NOT_CONNECTED;
}

HRESULT BaseOutputPin::DeliverBeginFlush() {
  return partner() ? partner()->BeginFlush() : VFW_E_NOT_CONNECTED;
}

HRESULT BaseOutputPin::DeliverEndFlush() {
  return partner() ? partner()->EndFlush() : VFW_E_NOT_CONNECTED;
}

HRESULT BaseOutputPin::DeliverNewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) {
  return partner() ? partner()->NewSegment(start, stop, rate) : VFW_E_NOT_CONNECTED;
}

HRESULT BaseOutputPin::CheckConnect(IPin* partner) {
  const HRESULT result = BasePin::CheckConnect(partner);
  if (FAILED(result)) return result;
  input_pin_ = zenmo::Query<IMemInputPin>(partner);
  return input_pin_ ? S_OK : VFW_E_NO_TRANSPORT;
}

HRESULT BaseOutputPin::CompleteConnect(IPin*) {
  return DecideAllocator(input_pin_.get(), allocator_.Receive());
}

HRESULT BaseOutputPin::BreakConnect() {
  // The partner may hold a reference of its own, so letting go of ours would not by itself
  // decommit the allocator.
  if (allocator_) allocator_->Decommit();
  allocator_ = nullptr;
  input_pin_ = nullptr;
  return BasePin::BreakConnect();
}

HRESULT BaseOutputPin::Active() { return allocator_ ? allocator_->Commit() : S_OK; }

HRESULT BaseOutputPin::Inactive() { return allocator_ ? allocator_->Decommit() : S_OK; }

}  // namespace base_classes_port
