#include "playcore/formats/matroska/matroska_splitter_output_pin.h"

#include <utility>

#include "playcore/formats/splitter/base_splitter.h"

namespace playcore {

HRESULT MatroskaSplitterOutputPin::DeliverNewSegment(REFERENCE_TIME start, REFERENCE_TIME stop,
                                                     double rate) {
  segment_start_ = start;
  return BaseSplitterOutputPin::DeliverNewSegment(start, stop, rate);
}

HRESULT MatroskaSplitterOutputPin::DeliverPacket(MediaPacket* packet,
                                                 base::CancellationFlag* flag) {
  if (packet->time_stamp_valid) DeliverHeld(packet->start, flag);
  held_.push_back(packet);
  return S_OK;
}

void MatroskaSplitterOutputPin::DeliverHeld(REFERENCE_TIME end, base::CancellationFlag* flag) {
  if (held_.empty()) return;
  REFERENCE_TIME time = held_.front()->start;
  const int64_t count = static_cast<int64_t>(held_.size());
  const REFERENCE_TIME share = end > time ? (end - time) / count : 1;
  for (const auto& packet : std::exchange(held_, {})) {
    packet->start = time;
    packet->stop = time += share;
    BaseSplitterOutputPin::DeliverPacket(packet.get(), flag);
  }
}

HRESULT MatroskaSplitterOutputPin::DeliverEndOfStream() {
  const scoped_refptr<base::CancellationFlag> flag = new base::CancellationFlag;
  DeliverHeld(splitter()->GetTotalDuration() - segment_start_, flag.get());
  return BaseSplitterOutputPin::DeliverEndOfStream();
}

}  // namespace playcore
