/*
 * Takes blocks from the input pin, shifts their pitch and sends them on in the same format. The
 * shifter holds some frames back, so input and output samples don't match one to one; the sender
 * cuts new ones and works out their times by counting frames. NewSegment empties both, and
 * EndOfStream sends what is still held.
 */
#include "playcore/audio/mixing/pitch_transform_filter.h"

#include <cstring>

namespace playcore {

// ---- Types

HRESULT PitchTransformFilter::CheckInputType(const MediaType* type) {
  if (!type) return E_POINTER;
  return IsSampledAudio(*type) ? S_OK : E_FAIL;
}

HRESULT PitchTransformFilter::CheckTransform(const MediaType* in, const MediaType* out) {
  // What an extensible format has behind the common part isn't compared.
  const bool same = in->major_type == out->major_type && in->subtype == out->subtype &&
                    in->WaveFormat() && out->WaveFormat() &&
                    std::memcmp(in->WaveFormat(), out->WaveFormat(), sizeof(WAVEFORMATEX)) == 0;
  return same ? S_OK : E_FAIL;
}

HRESULT PitchTransformFilter::GetMediaType(int position, MediaType* out) {
  if (position < 0) return E_INVALIDARG;
  if (position > 0) return VFW_S_NO_MORE_ITEMS;
  if (!out) return E_POINTER;
  *out = input()->current_type();
  return S_OK;
}

HRESULT PitchTransformFilter::DecideBufferSize(IMemAllocator* allocator,
                                               AllocatorProperties* requested) {
  // For 44,100 Hz, 16-bit stereo this is 2,940 frames, or 11,760 bytes.
  const LONG size = DeliveryBufferSize(PcmFormatOf(output()->current_type()));
  return size > 0 ? RequestBuffers(allocator, requested, 8, size) : E_FAIL;
}

// ---- The stream

HRESULT PitchTransformFilter::NewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) {
  // A block may have arrived behind BeginFlush, and a stop has no flush.
  shifter_.Clear();
  sender_.Reset();
  return TransformFilter::NewSegment(start, stop, rate);
}

HRESULT PitchTransformFilter::Receive(IMediaSample* sample) {
  if (!sample) return E_POINTER;
  const LONG length = sample->GetActualDataLength();
  if (length <= 0) return S_OK;
  HRESULT result = S_OK;
  // Behind a gap, or on a film's other track, the times go on elsewhere.
  if (!sender_.started() || sample->IsDiscontinuity() == S_OK) {
    // The held frames come out before this sample's sound, so times start that much earlier: 3,000
    // frames at 44,100 Hz are 68 ms.
    result = sender_.StartWith(sample, shifter_.held_frames());
  }
  // A failed StartWith changes nothing. In a running segment the old count goes on; at its
  // beginning there is no time to give, and the failure is returned.
  if (!sender_.started()) return result;
  const PcmFormat format = PcmFormatOf(input()->current_type());
  if (format.frame_bytes() == 0) return E_FAIL;
  BYTE* data = nullptr;
  result = sample->GetPointer(&data);
  if (FAILED(result)) return result;

  // Process writes over its input, so it works on a copy.
  std::memcpy(block_.Reserve(length), data, length);
  const size_t frames = shifter_.Process(block_.get(), length / format.frame_bytes(), format);
  return sender_.Send(output(), {block_.get(), frames * format.frame_bytes()});
}

HRESULT PitchTransformFilter::EndOfStream() {
  // The rest has to go out before the end is passed on.
  const HRESULT result = sender_.Send(output(), shifter_.Drain());
  return FAILED(result) ? result : TransformFilter::EndOfStream();
}

HRESULT PitchTransformFilter::BeginFlush() {
  shifter_.Clear();
  return TransformFilter::BeginFlush();
}

}  // namespace playcore
