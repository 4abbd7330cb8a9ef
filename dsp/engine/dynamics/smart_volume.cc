/*
 * Collects frames into blocks of 512, applies the loudness gain to a block and then limits each
 * channel. Both sample formats take this path, the 16-bit one by way of floats.
 */
#include "dsp/engine/dynamics/smart_volume.h"

#include "dsp/engine/pcm16.h"

namespace dsp {

void SmartVolume::SetSampleRate(int rate) {
  if (rate == rate_) return;
  rate_ = rate;
  Reset();
}

void SmartVolume::SetChannels(int channels) {
  if (channels == channels_) return;
  channels_ = channels;
  // The queue keeps its old layout here; the next change to one or two channels rebuilds it.
  if (!Usable()) return;
  queue_ = BlockQueue(channels, kBlock);
  Reset();
}

void SmartVolume::Reset() {
  gain_.SetRate(rate_);
  gain_.Restart();
  for (PeakLimiter& limiter : limiters_) limiter.Reset();
  queue_.Clear();
}

int SmartVolume::Process(float* samples, int frames) {
  if (!Usable()) return frames;
  return queue_.Process(samples, frames, [this](float* block) {
    // The gain comes first, so that the limiters catch what it raises too far.
    gain_.Process(block, kBlock, channels_);
    for (int i = 0; i < kBlock * channels_; ++i) {
      block[i] = limiters_[i % channels_].Process(block[i]);
    }
  });
}

int SmartVolume::Process(int16_t* samples, int frames) {
  return ProcessPcm16(*this, conversion_, samples, frames, channels_);
}

}  // namespace dsp
