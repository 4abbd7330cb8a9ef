// Decoded sound in the format that its owner asks for, pushed into a sink.
#pragma once

#include "playcore/audio/collectors/pcm_collector.h"
#include "playcore/common/samples/pcm_converter.h"
#include "playcore/include/sync_extractor_sink.h"

namespace playcore {

// It has no lock: the thread that pushes the sound through the graph is the one
// that sets it up.
class ResamplePCMCollector : public BasePCMCollector {
 public:
  void SetOutputFormat(const PcmFormat& format) { requested_ = format; }
  // Begins a range: nothing of the one before is left. With null the sound is dropped.
  void SetSink(scoped_refptr<ISyncExtractorSink> sink);
  // Whether a block of this range has failed.
  bool has_failed() const { return failed_; }

  // E_FAIL without an output format, when the block can't be brought into it, and
  // when the sink refuses it; and from then on, until the next range.
  HRESULT OnPCM(const void* data, int bytes) override;
  void OnEndFlush() override { converter_.Reset(); }

 private:
  bool Deliver(const void* data, int bytes);

  PcmFormat requested_;
  scoped_refptr<ISyncExtractorSink> sink_;
  PcmConverter converter_;
  bool failed_ = false;
};

}  // namespace playcore
