// The output side of a filter whose blocks don't match the samples that it receives.
#pragma once

#include <span>

#include "platform/graph/base_output_pin.h"
#include "playcore/audio/pcm_media_type.h"

namespace playcore {

// The bytes of a fifteenth of a second, a frame at least. 0 when they are too many.
LONG DeliveryBufferSize(const PcmFormat& format);

// Cuts blocks into the samples of an output pin and stamps them without gaps. For
// the streaming thread.
class PcmSender {
 public:
  // Which samples say that they are a discontinuity, so that the filter behind takes
  // its time from them.
  enum class Marks { kFirst, kAll };
  explicit PcmSender(Marks marks) : marks_(marks) {}

  // Times go on from the first sample of a segment, before which so many earlier frames
  // are still to come. Fails when that has none.
  HRESULT StartWith(IMediaSample* first, int earlier_frames = 0);
  // May be 0, and negative after a seek.
  REFERENCE_TIME start() const { return start_; }
  // The time is unknown until the next StartWith.
  void Reset() { started_ = false; }
  bool started() const { return started_; }

  // `pcm` has the format of the pin. The first failure ends it.
  HRESULT Send(base_classes_port::BaseOutputPin* pin, std::span<const uint8_t> pcm);

 private:
  const Marks marks_;
  bool started_ = false;
  bool is_first_ = false;  // the next sample
  // Times are worked out from the count: a sum of rounded durations would drift.
  REFERENCE_TIME start_ = 0;
  int64_t frames_ = 0;
};

}  // namespace playcore
