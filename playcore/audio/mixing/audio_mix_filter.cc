#include "playcore/audio/mixing/audio_mix_filter.h"

#include <algorithm>

#include "platform/graph/pcm_type.h"

namespace playcore {

HRESULT AudioMixInputPin::NotifyAllocator(IMemAllocator* allocator, BOOL read_only) {
  if (allocator) allocator->GetProperties(&upstream_buffers_);
  return TransformInputPin::NotifyAllocator(allocator, read_only);
}

// ---- Types

HRESULT AudioMixFilter::CheckInputType(const MediaType* type) {
  if (!type || !IsIntegerPcm(*type)) return VFW_E_TYPE_NOT_ACCEPTED;
  return voice_.Open() ? S_OK : E_FAIL;
}

HRESULT AudioMixFilter::CheckTransform(const MediaType* in, const MediaType* out) {
  if (!in || !IsIntegerPcm(*in)) return VFW_E_TYPE_NOT_ACCEPTED;
  if (!out) return E_INVALIDARG;
  return IsIntegerPcm(*out) ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT AudioMixFilter::GetMediaType(int position, MediaType* out) {
  if (position < 0) return E_INVALIDARG;
  if (position > 0) return VFW_S_NO_MORE_ITEMS;
  if (!out) return E_POINTER;
  const PcmFormat& format = voice_.format();
  *out = PcmType(format.sample_rate, format.bits(), format.channels);
  out->subtype = input()->current_type().subtype;
  return S_OK;
}

HRESULT AudioMixFilter::DecideBufferSize(IMemAllocator* allocator, AllocatorProperties* requested) {
  if (!input()->IsConnected()) return E_UNEXPECTED;
  const PcmFormat music = PcmFormatOf(input()->current_type());
  if (music.frame_bytes() == 0 || music.sample_rate <= 0) return E_FAIL;
  *requested = static_cast<AudioMixInputPin*>(input())->upstream_buffers();
  requested->size = DeliveryBufferSize(voice_.format());
  AllocatorProperties actual;
  const HRESULT result = allocator->SetProperties(requested, &actual);
  if (FAILED(result)) return result;
  return actual.count < requested->count || actual.size < requested->size ? E_FAIL : S_OK;
}

// ---- The stream

HRESULT AudioMixFilter::NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) {
  segment_start_ = std::clamp(start, -kLargestTime, kLargestTime);
  converter_.Reset();
  sender_.Reset();
  return TransformFilter::NewSegment(start, stop, rate);
}

HRESULT AudioMixFilter::Receive(IMediaSample* sample) {
  if (!sample) return E_FAIL;
  if (!sender_.started()) {
    const HRESULT timed = sender_.StartWith(sample);
    if (FAILED(timed)) return timed;
    voice_.SeekTo(segment_start_ + sender_.start());
  }
  BYTE* data = nullptr;
  const HRESULT result = sample->GetPointer(&data);
  if (FAILED(result)) return result;

  const size_t length = sample->GetActualDataLength();
  const auto block =
      converter_.Convert({data, length}, PcmFormatOf(input()->current_type()), voice_.format());
  if (!block) return S_FALSE;
  voice_.MixInto(*block);
  return sender_.Send(output(), *block);
}

}  // namespace playcore
