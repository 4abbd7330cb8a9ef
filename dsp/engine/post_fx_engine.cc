/*
 * Passes stereo frames through one of two chains of switchable stages. A call copies its samples
 * into a work queue as floats, runs the chain on them in place and copies them back, unless the
 * reverb holds the frames back; then the call answers 0. Changes of rate and of switches end in a
 * reset of both chains.
 */
#include "dsp/engine/post_fx_engine.h"

namespace dsp {
namespace {

constexpr int kLowestRate = 22'050;
// A damaged file may claim any rate, and the reverbs' delay lines grow with it.
constexpr int kHighestRate = 1'536'000;

// False when no frames are ready.
bool RunReverb(ReverbUnit& reverb, bool on, float* block, int frames) {
  // A reverb that is off still gets the block, through Pass. Fewer frames than went in count as
  // none ready.
  return (on ? reverb.Process(block, frames) : reverb.Pass(block, frames)) == frames;
}

}  // namespace

PostFxEngine::PostFxEngine() {
  gain_a_.SetMaximumGain(4);
  gain_b_.SetMaximumGain(4);
  reverb_a_.SetGains(1, 0.3f);
  // A filter without a design has coefficients of 0 and would silence chain B.
  DesignLowPass();
}

bool PostFxEngine::SetSampleRate(int rate) {
  if (rate < kLowestRate || rate > kHighestRate) return false;
  // The same rate again succeeds without a reset, so the sound goes on undisturbed.
  if (rate == rate_) return true;
  rate_ = rate;
  gain_a_.SetRate(rate);
  gain_b_.SetRate(rate);
  reverb_a_.SetRate(rate);
  reverb_b_.SetRate(rate);
  Reset();
  return true;
}

void PostFxEngine::Switch(Stage stage, bool on) {
  switch (stage) {
    case kLowPassB: low_pass_on_ = on; break;
    case kShaperB: shaper_on_ = on; break;
    case kGainB: gain_b_on_ = on; break;
    case kReverbB: reverb_b_on_ = on; break;
    case kGainA: gain_a_on_ = on; break;
    case kWidenerA: widener_on_ = on; break;
    case kReverbA: reverb_a_on_ = on; break;
  }
  // Resets the stages of both chains, even if the switch already stood that way.
  Reset();
}

void PostFxEngine::DesignLowPass() {
  // The design also wipes the filter's past, so a new cut-off starts from silence.
  for (auto& filter : low_pass_) filter.DesignLowPass(crossover_, rate_, 1);
}

void PostFxEngine::SetCrossover(int frequency) {
  crossover_ = frequency;
  DesignLowPass();
}

void PostFxEngine::SetHarmonics(const HarmonicShaper::Harmonics& harmonics) {
  shapers_[0] = shapers_[1] = HarmonicShaper(harmonics);
}

void PostFxEngine::Reset() {
  // Serves two ends: it clears the filters and fits them to rate_, which must therefore be set
  // before a reset.
  DesignLowPass();
  for (HarmonicShaper& shaper : shapers_) shaper.Clear();
  gain_a_.Restart();
  gain_b_.Restart();
  reverb_a_.Rebuild();
  reverb_b_.Rebuild();
  limiters_a_.Reset();
  limiters_b_.Reset();
}

void PostFxEngine::Flush() {
  Reset();
  // The rebuilding in Reset leaves the waiting frames in place, so they are dropped here.
  reverb_a_.Clear();
  reverb_b_.Clear();
}

void PostFxEngine::Limiters::Reset() {
  left.Reset();
  right.Reset();
}

void PostFxEngine::Limiters::Process(float* frames, int count) {
  for (int i = 0; i < count; ++i) {
    frames[2 * i] = left.Process(frames[2 * i]);
    frames[2 * i + 1] = right.Process(frames[2 * i + 1]);
  }
}

bool PostFxEngine::RunB(float* block, int frames) {
  // The switch stands in the loop's condition, so a stage that is off costs one test. Even samples
  // are left, odd ones right.
  for (int i = 0; low_pass_on_ && i < 2 * frames; ++i) {
    block[i] = low_pass_[i % 2].Process(block[i]);
  }
  for (int i = 0; shaper_on_ && i < 2 * frames; ++i) block[i] = shapers_[i % 2].Process(block[i]);
  // On false, the gain and the limiters haven't run, so their state doesn't move on without
  // output. The stages before the reverb have already taken in the block.
  if (!RunReverb(reverb_b_, reverb_b_on_, block, frames)) return false;
  if (gain_b_on_) gain_b_.Process(block, frames, 2);
  // Runs whatever the switches say: even with all stages off, the chain delays by 255 samples and
  // rests at a gain of 0.998.
  limiters_b_.Process(block, frames);
  return true;
}

bool PostFxEngine::RunA(float* block, int frames) {
  if (!RunReverb(reverb_a_, reverb_a_on_, block, frames)) return false;
  if (widener_on_) widener_a_.Process(block, frames);
  if (gain_a_on_) gain_a_.Process(block, frames, 2);
  limiters_a_.Process(block, frames);
  return true;
}

template <class Sample>
int PostFxEngine::Process(bool (PostFxEngine::*chain)(float*, int), Sample* samples, int frames) {
  // If the samples can't be queued, they stay as they are and count as done.
  if (!work_.Push(samples, frames)) return frames;
  if ((this->*chain)(work_.data(), frames)) return work_.Pop(samples, frames);
  // Leftover frames would stand ahead of the next call's own, and the chain would work on those
  // instead.
  work_.Clear();
  return 0;
}

int PostFxEngine::ProcessA(int16_t* samples, int frames) {
  return Process(&PostFxEngine::RunA, samples, frames);
}
int PostFxEngine::ProcessA(float* samples, int frames) {
  return Process(&PostFxEngine::RunA, samples, frames);
}
int PostFxEngine::ProcessB(int16_t* samples, int frames) {
  return Process(&PostFxEngine::RunB, samples, frames);
}
int PostFxEngine::ProcessB(float* samples, int frames) {
  return Process(&PostFxEngine::RunB, samples, frames);
}

}  // namespace dsp
