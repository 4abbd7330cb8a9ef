#include "playcore/audio/mixing/pcm_sender.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace playcore {

LONG DeliveryBufferSize(const PcmFormat& format) {
  const int64_t size = int64_t{format.frame_bytes()} * std::max(format.sample_rate / 15, 1);
  return size > INT32_MAX ? 0 : static_cast<LONG>(size);
}

HRESULT PcmSender::StartWith(IMediaSample* first, int earlier_frames) {
  REFERENCE_TIME time, end;
  const HRESULT result = first->GetTime(&time, &end);
  if (FAILED(result)) return result;
  // A decoder that needs some packets to begin stamps its first sound with the time of a
  // later one, and the mark of the first packet is lost. Ordinary playback, to which a
  // voice was sung, has that sound at the start of the segment.
  if (first->IsDiscontinuity() != S_OK) time = std::min<REFERENCE_TIME>(time, 0);
  started_ = is_first_ = true;
  start_ = std::clamp(time, -kLargestTime, kLargestTime);
  frames_ = -earlier_frames;
  return S_OK;
}

HRESULT PcmSender::Send(base_classes_port::BaseOutputPin* pin, std::span<const uint8_t> pcm) {
  const PcmFormat format = PcmFormatOf(pin->current_type());
  if (format.frame_bytes() <= 0 || format.sample_rate <= 0) return E_FAIL;
  const size_t frame_bytes = format.frame_bytes();
  auto now = [&] { return start_ + frames_ * kUnitsPerSecond / format.sample_rate; };

  while (pcm.size() >= frame_bytes) {
    scoped_refptr<IMediaSample> sample;
    BYTE* target = nullptr;
    HRESULT result = pin->GetDeliveryBuffer(sample.Receive());
    if (SUCCEEDED(result)) result = sample->GetPointer(&target);
    if (FAILED(result)) return result;
    const size_t frames = std::min<size_t>(pcm.size(), sample->GetSize()) / frame_bytes;
    if (frames == 0) return E_FAIL;

    std::memcpy(target, pcm.data(), frames * frame_bytes);
    pcm = pcm.subspan(frames * frame_bytes);
    sample->SetActualDataLength(static_cast<LONG>(frames * frame_bytes));
    sample->SetDiscontinuity(std::exchange(is_first_, false) || marks_ == Marks::kAll);
    const REFERENCE_TIME start = now();
    frames_ += frames;
    const REFERENCE_TIME end = now();
    sample->SetTime(&start, &end);
    result = pin->Deliver(sample.get());
    if (FAILED(result)) return result;
  }
  return S_OK;
}

}  // namespace playcore
