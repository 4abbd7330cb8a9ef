/*
 * Brings each block from the pin's current format into the requested one and pushes it into the
 * sink. The first failure sticks until SetSink begins a new range.
 */
#include "playcore/audio/collectors/resample_pcm_collector.h"

namespace playcore {

void ResamplePCMCollector::SetSink(scoped_refptr<ISyncExtractorSink> sink) {
  sink_ = std::move(sink);
  converter_.Reset();
  failed_ = false;
}

HRESULT ResamplePCMCollector::OnPCM(const void* data, int bytes) {
  // After a failure the short circuit keeps Deliver, and so the sink, from being called.
  failed_ = failed_ || !Deliver(data, bytes);
  return failed_ ? E_FAIL : S_OK;
}

bool ResamplePCMCollector::Deliver(const void* data, int bytes) {
  PcmFormat input;
  if (!data || bytes <= 0 || FAILED(GetInputFormat(&input))) return false;
  const auto block = converter_.Convert(
      {static_cast<const uint8_t*>(data), static_cast<size_t>(bytes)}, input, requested_);
  if (!block) return false;
  // Checked after the conversion, so a format out of reach fails even without a sink.
  if (!sink_ || block->empty()) return true;
  return sink_->OnData(block->data(), static_cast<int>(block->size()), requested_.sample_rate,
                       requested_.bits(), requested_.channels, requested_.is_float);
}

}  // namespace playcore
