/*
 * Passes samples from input to output in the same buffers where it can, and copies them where it
 * can't. The choice falls when the output pin settles its allocator and is kept in copies_;
 * Receive then follows it for each media sample before calling Transform.
 */
#include "platform/graph/trans_in_place_filter.h"

#include <algorithm>
#include <cstring>

namespace base_classes_port {

// Passes on the buffers of the input, where it may.
class InPlaceOutputPin : public TransformOutputPin {
 public:
  explicit InPlaceOutputPin(TransInPlaceFilter* filter)
      : TransformOutputPin("Transform output pin", filter, nullptr, L""), in_place_(filter) {}

  HRESULT DecideAllocator(IMemInputPin* partner, IMemAllocator** out) override {
    if (!partner || !out) return E_POINTER;
    TransformInputPin* input = in_place_->input();
    // A copy is forced only if the filter writes and the sender's buffers are read-only; either
    // alone still allows sharing.
    in_place_->copies_ = input->read_only() && in_place_->modifies_data_;
    if (!in_place_->copies_ &&
        SUCCEEDED(partner->NotifyAllocator(input->allocator(), input->read_only()))) {
      return in_place_->input()->GetAllocator(out);
    }
    // Sharing is ruled out or the partner refused the input's allocator, so the output negotiates
    // buffers of its own.
    in_place_->copies_ = true;
    return TransformOutputPin::DecideAllocator(partner, out);
  }

 private:
  TransInPlaceFilter* const in_place_;
};

TransInPlaceFilter::TransInPlaceFilter(const char* name, IUnknown* outer, REFCLSID clsid, HRESULT*,
                                       bool modifies_data)
    : TransformFilter(name, outer, clsid), modifies_data_(modifies_data) {}

std::unique_ptr<TransformOutputPin> TransInPlaceFilter::MakeOutputPin() {
  return std::make_unique<InPlaceOutputPin>(this);
}

HRESULT TransInPlaceFilter::CheckTransform(const MediaType* in, const MediaType* out) {
  // One buffer may serve both sides, so their types can't differ.
  return *in == *out ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT TransInPlaceFilter::DecideBufferSize(IMemAllocator* allocator,
                                             AllocatorProperties* requested) {
  AllocatorProperties properties, actual;
  HRESULT result = input()->allocator()->GetProperties(&properties);
  if (FAILED(result)) return result;
  // Takes the larger of each value, so that a full input sample fits an output buffer: an input of
  // 4 x 8820 and a request of 1 x 10000 give 4 x 10000.
  properties.count = std::max(properties.count, requested->count);
  properties.size = std::max(properties.size, requested->size);
  properties.align = std::max(properties.align, requested->align);
  properties.prefix = std::max(properties.prefix, requested->prefix);
  result = allocator->SetProperties(&properties, &actual);
  if (FAILED(result)) return result;
  // The allocator may succeed and still grant less than was asked.
  return actual.size >= properties.size ? S_OK : E_FAIL;
}

HRESULT TransInPlaceFilter::GetMediaType(int position, MediaType* out) {
  if (!out) return E_POINTER;
  if (position < 0) return E_INVALIDARG;
  if (position > 0) return VFW_S_NO_MORE_ITEMS;
  // The only type on offer is the one the input is connected with.
  return input()->ConnectionMediaType(out);
}

HRESULT TransInPlaceFilter::Receive(IMediaSample* sample) {
  // Samples of other streams are not media data and go on without Transform or a copy.
  if (sample->GetStreamId() != AM_STREAM_MEDIA) return output()->Deliver(sample);
  // Unless a copy is made below, this is the input sample itself, and Transform changes it in
  // place.
  scoped_refptr<IMediaSample> out = sample;
  if (copies_) {
    HRESULT result = InitializeOutputSample(sample, out.Receive());
    if (FAILED(result)) return result;
    BYTE* from = nullptr;
    BYTE* to = nullptr;
    sample->GetPointer(&from);
    out->GetPointer(&to);
    // Set before the copying, because a sample such as MemAllocator's refuses a length beyond its
    // buffer, and memcpy is then not reached.
    result = out->SetActualDataLength(sample->GetActualDataLength());
    if (FAILED(result)) return result;
    std::memcpy(to, from, sample->GetActualDataLength());
  }
  return FinishSample(Transform(out.get()), out.get());
}

}  // namespace base_classes_port
