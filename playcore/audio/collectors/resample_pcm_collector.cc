#include "playcore/audio/collectors/resample_pcm_collector.h"

namespace playcore {

HRESULT ResamplePCMCollector::OnPCM(const void* data, int bytes) {
  PcmFormat input;
  if (!data || bytes <= 0 || FAILED(GetInputFormat(&input))) return E_FAIL;
  const auto block = converter_.Convert(
      {static_cast<const uint8_t*>(data), static_cast<size_t>(bytes)}, input, requested_);
  if (!block) return E_FAIL;
  if (!sink_ || block->empty()) return S_OK;
  const bool taken =
      sink_->OnData(block->data(), static_cast<int>(block->size()), requested_.sample_rate,
                    requested_.bits(), requested_.channels, requested_.is_float);
  return taken ? S_OK : E_FAIL;
}

}  // namespace playcore
