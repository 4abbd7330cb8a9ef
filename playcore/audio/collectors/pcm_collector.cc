#include "playcore/audio/collectors/pcm_collector.h"

namespace playcore {
namespace {

bool IsPcmOrFloat(const GUID& subtype) {
  return subtype == MEDIASUBTYPE_PCM || subtype == MEDIASUBTYPE_IEEE_FLOAT;
}

// Null unless the format names its kind of samples in an extension.
const WAVEFORMATEXTENSIBLE* ExtensionOf(const MediaType& type) {
  const auto* wave = type.Format<WAVEFORMATEX>();
  const bool extended = wave && wave->wFormatTag == WAVE_FORMAT_EXTENSIBLE && wave->cbSize >= 22;
  return extended ? type.Format<WAVEFORMATEXTENSIBLE>() : nullptr;
}

bool IsFloat(const MediaType& type) {
  if (const auto* extension = ExtensionOf(type)) {
    return extension->SubFormat == KSDATAFORMAT_SUBTYPE_IEEE_FLOAT;
  }
  return type.Format<WAVEFORMATEX>()->wFormatTag == WAVE_FORMAT_IEEE_FLOAT;
}

}  // namespace

BasePCMCollectInputPin::BasePCMCollectInputPin(BasePCMCollector* collector, base::Lock* lock)
    : RenderedInputPin(collector, lock, nullptr), collector_(collector) {}

HRESULT BasePCMCollectInputPin::CheckMediaType(const MediaType* type) {
  const auto* wave = type->Format<WAVEFORMATEX>();
  if (type->major_type != MEDIATYPE_Audio || !IsPcmOrFloat(type->subtype) ||
      type->format_type != FORMAT_WaveFormatEx || !wave || wave->nChannels == 0) {
    return VFW_E_TYPE_NOT_ACCEPTED;
  }
  const auto* extension = ExtensionOf(*type);
  const bool fits =
      extension ? IsPcmOrFloat(extension->SubFormat)
                : wave->wFormatTag == WAVE_FORMAT_PCM || wave->wFormatTag == WAVE_FORMAT_IEEE_FLOAT;
  return fits ? S_OK : VFW_E_TYPE_NOT_ACCEPTED;
}

HRESULT BasePCMCollectInputPin::Receive(IMediaSample* sample) {
  HRESULT result = RenderedInputPin::Receive(sample);
  if (result != S_OK) return result;
  REFERENCE_TIME start, end;
  result = sample->GetTime(&start, &end);
  if (FAILED(result)) return result;
  if (end < 0) return S_OK;
  BYTE* data = nullptr;
  result = sample->GetPointer(&data);
  if (FAILED(result)) return result;
  const LONG length = sample->GetActualDataLength();
  return length > 0 ? collector_->OnPCM(data, length) : S_FALSE;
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
  collector_->OnEndFlush();
  return RenderedInputPin::EndFlush();
}

BasePCMCollector::BasePCMCollector()
    : BaseFilter("DecodedDataCollector", nullptr, &lock_, GUID_NULL, nullptr), pin_(this, &lock_) {}

HRESULT BasePCMCollector::GetInputFormat(PcmFormat* out) const {
  if (!out) return E_POINTER;
  const MediaType& type = pin_.current_type();
  const auto* wave = type.Format<WAVEFORMATEX>();
  if (!pin_.IsConnected() || !wave) return E_FAIL;
  *out = {static_cast<int>(wave->nSamplesPerSec), wave->wBitsPerSample / 8, wave->nChannels,
          IsFloat(type)};
  return S_OK;
}

}  // namespace playcore
