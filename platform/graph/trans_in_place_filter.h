// The base of filters that change samples where they are.
#pragma once

#include "platform/graph/transform_filter.h"

namespace base_classes_port {

// Both pins have the same type, and the samples that come in go out. They are
// copied only when the filter changes data and the sender's buffers may not be
// changed. A derived filter supplies CheckInputType and Transform.
class TransInPlaceFilter : public TransformFilter {
 public:
  TransInPlaceFilter(const char* name, IUnknown* outer, REFCLSID clsid, HRESULT* result,
                     bool modifies_data = true);

  // S_OK passes the sample on, S_FALSE drops it.
  virtual HRESULT Transform(IMediaSample* sample) = 0;

  HRESULT CheckTransform(const MediaType* in, const MediaType* out) override;
  HRESULT DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) override;
  HRESULT GetMediaType(int position, MediaType* out) override;
  HRESULT Receive(IMediaSample* sample) override;

 protected:
  std::unique_ptr<TransformOutputPin> MakeOutputPin() override;

 private:
  friend class InPlaceOutputPin;
  using TransformFilter::Transform;

  const bool modifies_data_;
  // The output has buffers of its own.
  bool copies_ = false;
};

}  // namespace base_classes_port
