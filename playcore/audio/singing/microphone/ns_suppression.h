// Noise suppression for one stream of captured frames.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "playcore/common/samples/stream_resampler.h"

namespace webrtc {
class AudioFrame;
class AudioProcessing;
}  // namespace webrtc

namespace playcore {

// One thread uses it at a time. A steady tone counts as noise, too.
class NsSuppression {
 public:
  NsSuppression();
  ~NsSuppression();

  // Changes a frame of 10 ms, rounded down, in place. Rates other than 8, 16, 32 and 48 kHz
  // become 48 kHz, and such a frame comes back empty while less than 10 ms have gathered.
  // False when no noise was suppressed.
  bool Process(webrtc::AudioFrame* frame, int delay_ms);

 private:
  // False leaves the frame as it was.
  bool Resample(webrtc::AudioFrame* frame);

  const std::unique_ptr<webrtc::AudioProcessing> module_;  // null when there is none
  bool initialized_ = false;
  std::optional<StreamResampler> resampler_;
  std::vector<int16_t> resampled_;  // the module takes whole blocks only
};

}  // namespace playcore
