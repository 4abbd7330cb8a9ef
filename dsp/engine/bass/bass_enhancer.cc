/*
 * Gathers frames in a queue and works on each whole block in place: first the boost, by the bundle
 * or the low-pass depending on the rate, then the tone curve, then the limiters. Settings stay in
 * members, and a new rate or centre frequency is passed to both kinds of boost.
 */
#include "dsp/engine/bass/bass_enhancer.h"

#include <algorithm>

#include "dsp/engine/pcm16.h"

namespace dsp {

// The tone curves can use rate_ here because it is declared, and so initialised, before them.
BassEnhancer::BassEnhancer() : tone_curves_{BassToneCurve(rate_), BassToneCurve(rate_)} {
  loudness_gain_.SetRatio(3);
  SendConfig();
  DesignLowPass();
}

void BassEnhancer::SendConfig() {
  bundle_->SetConfig({.operating_mode = 1,
                      .rate_index = rate_ == 44100 ? 7 : 8,
                      .source_format = BundleConfig::kStereo,
                      .speaker_type = 1,
                      .virtualiser_reverb_level = 0,
                      .bass_mode = 1,
                      .bass_effect_level = 15,
                      .bass_centre_index = centre_index_,
                      .spectrum_decay = 0});
}

void BassEnhancer::DesignLowPass() {
  const double frequency = centre_index_ == 0 ? 55 : centre_index_ == 1 ? 66 : 78;
  low_pass_.DesignLowPass(frequency, rate_, 0.717);
}

bool BassEnhancer::Configure(int rate, int channels) {
  // Checked before any member changes, so a refused call leaves the old setup running.
  if (channels != 2 || rate < 44100) return false;
  rate_ = rate;
  loudness_gain_.SetRate(rate);
  loudness_gain_.Restart();
  tone_curves_.fill(BassToneCurve(rate));
  DesignLowPass();
  SendConfig();
  queue_.Clear();
  for (PeakLimiter& limiter : limiters_) limiter.Reset();
  return true;
}

void BassEnhancer::RingOut() {
  // Eight blocks are 8,192 frames, about 0.19 seconds at 44,100 Hz. The output is dropped, and the
  // queue isn't touched; Configure clears that.
  for (int block = 0; block < 8; ++block) {
    std::array<int16_t, 2 * kBlock> silence{};
    bundle_->Process(silence.data(), silence.data(), kBlock);
  }
}

void BassEnhancer::SetLevel(float level) {
  level_ = level;
  loudness_gain_.SetGain(1 - level);
}

void BassEnhancer::SetCentreFrequency(int index) {
  centre_index_ = index;
  DesignLowPass();
  SendConfig();
}

void BassEnhancer::EnhanceBass(float* block) {
  float dry_gain = 1 - level_;
  // SetLevel has already given 1 - level to loudness_gain_, so it must not be applied a second
  // time.
  if (mode_ == kFollowLoudness) {
    loudness_gain_.Process(block, kBlock, 2);
    dry_gain = 1;
  }
  if (rate_ > 48000) return MixInLowPass(block, dry_gain);

  std::array<int16_t, 2 * kBlock> pcm;
  std::transform(block, block + pcm.size(), pcm.begin(),
                 [=](float sample) { return ToPcm16(dry_gain * sample); });
  bundle_->Process(pcm.data(), pcm.data(), kBlock);
  std::transform(pcm.begin(), pcm.end(), block, ToFloat);
}

void BassEnhancer::MixInLowPass(float* block, float dry_gain) {
  for (float* frame = block; frame < block + 2 * kBlock; frame += 2) {
    // One filter serves both channels, so it takes their sum, before either is overwritten.
    float bass = 0.95f * low_pass_.Process(frame[0] + frame[1]);
    frame[0] = dry_gain * frame[0] + bass;
    frame[1] = dry_gain * frame[1] + bass;
  }
}

int BassEnhancer::Process(float* samples, int frames) {
  return queue_.Process(samples, frames, [this](float* block) {
    if (enabled_) EnhanceBass(block);
    for (int i = 0; i < 2 * kBlock; ++i) {
      if (tone_curve_on_) block[i] = tone_curves_[i % 2].Process(block[i]);
      // Last, since the boost and the tone curve can both raise peaks. It also runs when they are
      // off, which keeps the delay the same.
      block[i] = limiters_[i % 2].Process(block[i]);
    }
  });
}

}  // namespace dsp
