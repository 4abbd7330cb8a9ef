/*
 * Ends a DirectShow graph and hands its decoded PCM to a derived collector. The pin checks the
 * format when it is connected. Receive then lets the base class judge each sample before the start
 * time and the bytes go to the collector, in that order. End of stream and flushes take the same
 * way through the pin.
 */
#include "playcore/audio/collectors/pcm_collector.h"

#include "playcore/audio/pcm_media_type.h"

namespace playcore {

BasePCMCollectInputPin::BasePCMCollectInputPin(BasePCMCollector* collector, base::Lock* lock)
    : RenderedInputPin(collector, lock, nullptr), collector_(collector) {}

HRESULT BasePCMCollectInputPin::CheckMediaType(const MediaType* type) {
  const WAVEFORMATEX* wave = type->WaveFormat();
  const bool fits = IsSampledAudio(*type) && wave->nChannels > 0 && SampleTag(*wave) != 0;
  return fits ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT BasePCMCollectInputPin::Receive(IMediaSample* sample) {
  HRESULT result = RenderedInputPin::Receive(sample);
  // S_FALSE stops here too, so the collector gets no sound that the base class turned down.
  if (result != S_OK) return result;
  REFERENCE_TIME start, end;
  result = sample->GetTime(&start, &end);
  if (FAILED(result)) return result;
  // A block from -20 to 10 ms still passes whole, with its negative start.
  if (end < 0) return S_OK;
  BYTE* data = nullptr;
  result = sample->GetPointer(&data);
  if (FAILED(result)) return result;
  const LONG length = sample->GetActualDataLength();
  if (length <= 0) return S_FALSE;
  collector_->OnStartTime(start);
  return collector_->OnPCM(data, length);
}

HRESULT BasePCMCollectInputPin::EndOfStream() {
  const HRESULT result = RenderedInputPin::EndOfStream();
  if (result == S_OK) collector_->OnEndOfStream();
  return result;
}

HRESULT BasePCMCollectInputPin::BeginFlush() {
  const HRESULT result = RenderedInputPin::BeginFlush();
  collector_->OnBeginFlush();
  return result;
}

HRESULT BasePCMCollectInputPin::EndFlush() {
  // Comes before the base class lets samples in again, so that old state is gone when new sound
  // arrives.
  collector_->OnEndFlush();
  return RenderedInputPin::EndFlush();
}

BasePCMCollector::BasePCMCollector()
    : BaseFilter("DecodedDataCollector", nullptr, &lock_, GUID_NULL, nullptr), pin_(this, &lock_) {}

HRESULT BasePCMCollector::GetInputFormat(PcmFormat* out) const {
  if (!out) return E_POINTER;
  if (!pin_.IsConnected()) return E_FAIL;
  *out = PcmFormatOf(pin_.current_type());
  return S_OK;
}

}  // namespace playcore
