// The base of input pins that take samples.
#pragma once

#include "platform/graph/base_pin.h"

namespace base_classes_port {

class BaseInputPin : public zenmo::ImplementsOn<BasePin, IMemInputPin> {
 public:
  BaseInputPin(const char* name, BaseFilter* filter, base::Lock* lock, HRESULT* result,
               const wchar_t* pin_name);

  HRESULT BreakConnect() override;
  HRESULT Inactive() override;

  HRESULT BeginFlush() override;
  HRESULT EndFlush() override;

  // IMemInputPin
  HRESULT GetAllocator(IMemAllocator** out) override;
  HRESULT NotifyAllocator(IMemAllocator* allocator, BOOL read_only) override;
  HRESULT GetAllocatorRequirements(AllocatorProperties* out) override { return E_NOTIMPL; }
  // A derived pin calls it first and goes on only after S_OK. It does what
  // CheckStreaming does, and takes over the new type that a sample may bring;
  // a type that CheckMediaType refuses aborts the graph.
  HRESULT Receive(IMediaSample* sample) override;

  // S_OK when samples are welcome, S_FALSE while the pin is being flushed, a
  // failure while it is unconnected or its filter stopped.
  HRESULT CheckStreaming();
  bool IsFlushing() const { return flushing_; }

  // What the connection uses; null before.
  IMemAllocator* allocator() const { return allocator_.get(); }
  bool read_only() const { return read_only_; }

 private:
  scoped_refptr<IMemAllocator> allocator_;
  bool read_only_ = false;
  std::atomic<bool> flushing_{false};
};

}  // namespace base_classes_port
