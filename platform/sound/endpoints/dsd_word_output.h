// One-bit audio for a card that wants 32 samples of each channel at a time.
#pragma once

#include "platform/sound/pcm_device.h"

namespace sound {

// Takes frames of a byte for each channel, and plays frames of a word for each channel,
// the oldest byte first. What doesn't fill a word waits for the next call.
class DsdWordOutput : public PcmOutput {
 public:
  static constexpr int kWordBytes = 4;

  DsdWordOutput(std::unique_ptr<PcmOutput> words, int channels);

  HRESULT WaitForRoom(int* frames) override;
  HRESULT Play(const void* data, int frames) override;
  HRESULT PlayGap(int frames, Gap gap) override;
  base::TimeDelta latency() const override { return words_->latency(); }

 private:
  const std::unique_ptr<PcmOutput> words_;
  const int channels_;
  const std::vector<BYTE> silence_;  // four frames
  std::vector<BYTE> packed_;
  int held_ = 0;  // the frames in `packed_`: between calls, less than a word's
};

}  // namespace sound
