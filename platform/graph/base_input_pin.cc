/*
 * Holds the allocator agreed on for a connection and decides whether an arriving sample may be
 * processed. Receive handles only state and type changes; the sample's data is left to derived
 * classes.
 */
#include "platform/graph/base_input_pin.h"

#include "platform/graph/mem_allocator.h"

namespace base_classes_port {

BaseInputPin::BaseInputPin(const char* name, BaseFilter* filter, base::Lock* lock, HRESULT* result,
                           const wchar_t* pin_name)
    : ImplementsOn(name, filter, lock, result, pin_name, PinDirection::kInput) {}

HRESULT BaseInputPin::BreakConnect() {
  if (allocator_) allocator_->Decommit();
  allocator_ = nullptr;
  return BasePin::BreakConnect();
}

HRESULT BaseInputPin::Inactive() {
  // A flush that was never ended must not block samples after the next start.
  flushing_ = false;
  return allocator_ ? allocator_->Decommit() : S_OK;
}

HRESULT BaseInputPin::BeginFlush() {
  flushing_ = true;
  return S_OK;
}

HRESULT BaseInputPin::EndFlush() {
  flushing_ = false;
  return S_OK;
}

HRESULT BaseInputPin::GetAllocator(IMemAllocator** out) {
  if (!out) return E_POINTER;
  // Made on first request and then kept, so repeated calls give the same allocator until
  // NotifyAllocator replaces it or the connection breaks.
  if (!allocator_) allocator_ = zenmo::Make<MemAllocator>("Input pin allocator", nullptr, nullptr);
  *out = scoped_refptr<IMemAllocator>(allocator_).Detach();
  return S_OK;
}

HRESULT BaseInputPin::NotifyAllocator(IMemAllocator* allocator, BOOL read_only) {
  if (!allocator) return E_POINTER;
  allocator_ = allocator;
  read_only_ = read_only != FALSE;
  return S_OK;
}

HRESULT BaseInputPin::CheckStreaming() {
  if (!IsConnected()) return VFW_E_NOT_CONNECTED;
  if (filter()->IsStopped()) return VFW_E_WRONG_STATE;
  // S_FALSE counts as success for SUCCEEDED, so callers have to compare with S_OK.
  return flushing_ ? S_FALSE : S_OK;
}

HRESULT BaseInputPin::Receive(IMediaSample* sample) {
  if (!sample) return E_POINTER;
  const HRESULT result = CheckStreaming();
  if (result != S_OK) return result;
  MediaType type;
  // Only S_OK means that the sample brings a new type; otherwise the current one stays.
  if (sample->GetMediaType(&type) != S_OK) return S_OK;
  if (CheckMediaType(&type) == S_OK) return SetMediaType(&type);
  // A refused type can't be skipped, as later samples would be in it too, so the graph is told as
  // well as the sender.
  filter()->NotifyEvent(EC_ERRORABORT, VFW_E_TYPE_NOT_ACCEPTED, 0);
  return VFW_E_TYPE_NOT_ACCEPTED;
}

}  // namespace base_classes_port
