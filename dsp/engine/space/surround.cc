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
  delay_ = static_cast<int>(level * 1152);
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
  input_.Clear();
  right_.Clear();
  output_.Clear();
  right_.PushSilence(delay_);
}

int Surround::Process(float* samples, int frames) {
  if (!samples || frames <= 0 || channels_ != 2) return frames;
  input_.Push(samples, frames);
  while (input_.frames() >= kBlock) {
    float left[kBlock], right[kBlock];
    float* block = input_.data();
    for (int i = 0; i < kBlock; ++i) {
      left[i] = block[2 * i];
      right[i] = block[2 * i + 1];
    }
    right_.Push(right, kBlock);
    right_.Pop(right, kBlock);
    filters_[0].Process(left);
    filters_[1].Process(right);
    for (int i = 0; i < kBlock; ++i) {
      block[2 * i] = left[i];
      block[2 * i + 1] = right[i];
    }
    output_.Push(block, kBlock);
    input_.Drop(kBlock);
  }
  frames = output_.Pop(samples, frames);
  for (int i = 0; i < 2 * frames; ++i) samples[i] = limiters_[i % 2].Process(samples[i]);
  return frames;
}

int Surround::Process(int16_t* samples, int frames) {
  return ProcessPcm16(*this, conversion_, samples, frames, channels_);
}

}  // namespace dsp
