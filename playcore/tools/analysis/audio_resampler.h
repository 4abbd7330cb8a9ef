// A receiver that mixes down to mono and keeps every n-th frame, without a low-pass.
#pragma once

#include "common/unknown.h"
#include "playcore/include/audio_information_extracter.h"

namespace playcore {

class AudioResampler : public zenmo::Implements<IAudioSampleReceiver> {
 public:
  // `next_frames` is what `next` asks for at the target rate, which is positive.
  AudioResampler(scoped_refptr<IAudioSampleReceiver> next, int target_rate, int next_frames)
      : next_(std::move(next)), target_rate_(target_rate), next_frames_(next_frames) {}

  // -1 below the target rate, and for more than an int holds.
  int GetRequiredFrames(int sample_rate) override;
  // Refuses a block that is shorter than that.
  bool Receive(IAudioSample* block) override;

 private:
  int64_t Factor(int sample_rate) const;

  const scoped_refptr<IAudioSampleReceiver> next_;
  const int target_rate_;
  const int next_frames_;
};

}  // namespace playcore
