#include "dsp/engine/space/surround.h"

#include "dsp/engine/filters/fir_design.h"
#include "dsp/engine/pcm16.h"

namespace dsp {
namespace {

constexpr int kBlock = BlockFirFilter::kBlock;

}  // namespace

// Just below half the rate.
BlockFirFilter Surround::DesignFilter(int rate) {
  return BlockFirFilter(DesignLowPassFir(Window::kHamming, 31, rate, rate * 0.5 - 20));
}

void Surround::SetLevel(float level) {
  const int delay = static_cast<int>(level * 1152);
  if (delay == delay_) return;
  delay_ = delay;
  Reset();
}

void Surround::SetSampleRate(int rate) {
  if (rate == rate_) return;
  rate_ = rate;
  Reset();
}

void Surround::SetChannels(int channels) {
  if (channels == channels_) return;
  channels_ = channels;
  Reset();
}

void Surround::Reset() {
  filters_[0] = filters_[1] = DesignFilter(rate_);
  for (PeakLimiter& limiter : limiters_) limiter.Reset();
  queue_.Clear();
  right_.Clear();
  right_.PushSilence(delay_);
}

void Surround::Widen(float* block) {
  float left[kBlock], right[kBlock];
  for (int i = 0; i < kBlock; ++i) {
    left[i] = block[2 * i];
    right[i] = block[2 * i + 1];
  }
  right_.Push(right, kBlock);
  right_.Pop(right, kBlock);
  filters_[0].Process(left);
  filters_[1].Process(right);
  for (int i = 0; i < kBlock; ++i) {
    block[2 * i] = limiters_[0].Process(left[i]);
    block[2 * i + 1] = limiters_[1].Process(right[i]);
  }
}

int Surround::Process(float* samples, int frames) {
  if (!samples || frames <= 0 || channels_ != 2) return frames;
  return queue_.Process(samples, frames, [this](float* block) { Widen(block); });
}

int Surround::Process(int16_t* samples, int frames) {
  return ProcessPcm16(*this, conversion_, samples, frames, channels_);
}

}  // namespace dsp
