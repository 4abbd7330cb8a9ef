// An output pin for Matroska, where frames that share a block have one time.
#pragma once

#include "playcore/formats/splitter/base_splitter_output_pin.h"

namespace playcore {

// Holds a block's frames back until the next block tells when they end, and gives
// each its share of the time between. Whatever becomes of a frame, the next ones
// follow.
class MatroskaSplitterOutputPin : public BaseSplitterOutputPin {
 public:
  using BaseSplitterOutputPin::BaseSplitterOutputPin;

  // The last frames end with the file.
  HRESULT DeliverEndOfStream() override;
  HRESULT DeliverNewSegment(REFERENCE_TIME start, REFERENCE_TIME stop, double rate) override;

 protected:
  HRESULT DeliverPacket(MediaPacket* packet, base::CancellationFlag* flag) override;
  void OnBeginFlushOnThread() override { held_.clear(); }

 private:
  void DeliverHeld(REFERENCE_TIME end, base::CancellationFlag* flag);

  // The first one has a time, the others belong to its block.
  PacketList held_;
  REFERENCE_TIME segment_start_ = 0;
};

}  // namespace playcore
