/*
 * Makes a widened copy of the signal in fixed point, mixes it with the dry one and then lifts
 * quiet samples. Configure picks the tables by rate and variant and sets where the two gains
 * glide; Process takes a block through MakeWet, the mixture, the shift back up and BoostQuiet. The
 * wet gain steers more than the mixture: it keeps a stage that was switched off active until it
 * has faded, and it sets the strength of the boost. Filters, echo and gains carry over from block
 * to block.
 */
#include "dsp/engine/bundle/virtualiser_stage.h"

#include <algorithm>

#include "dsp/engine/bundle/bundle_config.h"
#include "dsp/engine/bundle/saturate.h"

namespace dsp {
namespace {

// How far back the echo lies, in frames, by rate index.
constexpr int kEchoFrames[] = {93, 128, 139, 186, 256, 279, 372, 512, 512};

// The mixture is made small and shifted up again, so that it can't clip before.
constexpr struct {
  int output_shift;
  int32_t wet, dry;  // Q15
} kVariants[] = {{2, 27779, 6840}, {3, 18600, 5108}};

// Evens out the loudness between no effect and full effect, Q12.
constexpr int32_t kLevelDry = 5786;
constexpr int32_t kLevelWet = 4096;

// By how much quiet samples gain at full effect, Q15.
constexpr int32_t kBoostStereo = 14200;
constexpr int32_t kBoostMono = 32767;

int32_t LevelAt(int32_t effect) {
  return kLevelDry + (kLevelWet * effect >> 15) - (kLevelDry * effect >> 15);
}

int32_t WetGain(int variant, int32_t effect) {
  return (kVariants[variant].wet * effect >> 15) * LevelAt(effect) / 4096;
}

int32_t DryGain(int variant, int32_t effect) {
  const auto& v = kVariants[variant];
  // Without effect, variant 0 gives 27778 * 6840 >> 15 = 5798, and times 5786 / 4096 that is 8190.
  // Shifted up by 2 it makes 32760, almost exactly one in Q15. At effect 32767 the first factor is
  // 0 and nothing dry remains.
  return (((32767 - effect) * v.wet >> 15) * v.dry >> 15) * LevelAt(effect) / 4096;
}

// Adds a share of |x| - x^2, which vanishes at full scale, so the sum can't overflow. With amount
// 32767, 1000 becomes 1969 while 32767 stays.
int16_t Boost(int16_t x, int32_t amount) {
  if (x == INT16_MIN) return x;
  int32_t square = x * x >> 15;
  return static_cast<int16_t>(x + (amount * (x > 0 ? x - square : x + square) >> 15));
}

}  // namespace

int16_t VirtualiserStage::Filter(const VirtualiserFilter& f, FilterState& s, int32_t x) {
  int64_t forward = int64_t{f.b0} * x + f.b1 * s.x1 + f.b2 * s.x2;
  int64_t back = int64_t{f.a1} * s.y1 + int64_t{f.a2} * s.y2;
  int64_t y = ((forward << 16) - back) >> f.shift;
  // The new state is complete before it is assigned, so x1 and y1 still hold the previous values.
  // Feedback uses y1 with its 16 extra bits; the result drops them.
  s = {x, s.x1, Saturate32(y), s.y1};
  return static_cast<int16_t>(s.y1 >> 16);
}

void VirtualiserStage::Restart() {
  const int rate = params_.rate_index;
  const int variant = params_.variant;
  *filters_ = {kMiddleFilters[rate], kSideFilters[rate], kEchoFilters[rate],
               kToneFilters[variant][rate]};
  *state_ = {};
  echo_.fill(0);
  echo_position_ = 0;
  boost_ = 0;
  wet_gain_ = SoftMixerGain(0);
  dry_gain_ = SoftMixerGain(DryGain(variant, 0));
}

void VirtualiserStage::RampGains() {
  int32_t effect = params_.on && !settling_ ? params_.effect_level : 0;
  wet_gain_.RampTo(WetGain(params_.variant, effect), params_.rate_index, 2);
  dry_gain_.RampTo(DryGain(params_.variant, effect), params_.rate_index, 2);
}

void VirtualiserStage::Configure(const Params& params) {
  if (params == params_) return;
  // Must come before the assignment to params_: active() would be true after it, and nothing would
  // settle. A stage that is still fading out has running filters and skips the wait.
  if (params.on && !active()) {
    settling_ = true;
    settling_frames_ = kBundleRates[params.rate_index] / 1000;
  }
  bool restart = params.rate_index != params_.rate_index || params.variant != params_.variant;
  params_ = params;
  if (restart) Restart();
  RampGains();
}

void VirtualiserStage::AddEcho(int16_t* frame) {
  // 100 percent gives 8388600 >> 8 = 32767, just below one in Q15.
  const int32_t gain = params_.echo_level * 83886 >> 8;
  int16_t* delayed = &echo_[echo_position_];
  // The old echo is read before the loop overwrites its slot. The frame is replaced last, so the
  // ring stores the signal without echo and there is no feedback.
  int32_t left = (delayed[0] + frame[0]) >> 1;
  int32_t right = (frame[1] - delayed[1]) >> 1;
  for (int c = 0; c < 2; ++c) {
    delayed[c] =
        static_cast<int16_t>(gain * Filter(filters_->echo, state_->echo[c], frame[c]) >> 15);
  }
  frame[0] = static_cast<int16_t>(left);
  frame[1] = static_cast<int16_t>(right);
  // Counts samples, not frames: at 44100 Hz it wraps after 1024, the whole array.
  echo_position_ = (echo_position_ + 2) % (2 * kEchoFrames[params_.rate_index]);
}

void VirtualiserStage::MakeWet(const int16_t* samples, int frames, int16_t* wet) {
  for (int i = 0; i < 2 * frames; i += 2) {
    int32_t middle = (samples[i] + samples[i + 1]) >> 1;
    int32_t side = (samples[i] - samples[i + 1]) >> 1;
    middle = Filter(filters_->middle, state_->middle, middle);
    if (!params_.mono) side = Filter(filters_->side, state_->side, side);
    wet[i] = Saturate16(middle + side);
    wet[i + 1] = Saturate16(middle - side);
    AddEcho(&wet[i]);
    for (int c = 0; c < 2; ++c) {
      wet[i + c] = Filter(filters_->tone, state_->tone[c], wet[i + c]);
    }
  }
}

void VirtualiserStage::BoostQuiet(int16_t* samples, int frames) {
  constexpr int kPiece = 64;
  const int32_t target = wet_gain_.current() * (params_.mono ? kBoostMono : kBoostStereo) >> 15;
  int32_t step = frames < kPiece ? target - boost_ : (target - boost_) * kPiece / frames;
  // The division may round to 0 short of the target. From 0 to 12037 in 1024 frames the step is
  // 752, and 16 pieces reach 12032; the last 5 then go one by one.
  if (step == 0) step = target < boost_ ? -1 : 1;
  for (int done = 0; done < frames; done += kPiece) {
    boost_ = step < 0 ? std::max(boost_ + step, target) : std::min(boost_ + step, target);
    int16_t* end = samples + 2 * std::min(done + kPiece, frames);
    std::transform(samples + 2 * done, end, samples + 2 * done,
                   [this](int16_t x) { return Boost(x, boost_); });
  }
}

void VirtualiserStage::Process(int16_t* samples, int frames, int16_t* scratch) {
  if (!active()) return;
  MakeWet(samples, frames, scratch);
  MixStreams(wet_gain_, scratch, dry_gain_, samples, 2 * frames);
  const int shift = kVariants[params_.variant].output_shift;
  std::transform(samples, samples + 2 * frames, samples,
                 [=](int16_t x) { return Saturate16(x << shift); });
  BoostQuiet(samples, frames);

  if (!settling_) return;
  // At 44100 Hz the wait is 44 frames. A first block of 1024 takes it to -980, the second is mixed
  // dry too and ends the wait here, so the fade begins with the third.
  if (settling_frames_ <= 0) {
    settling_ = false;
    RampGains();
  }
  settling_frames_ -= frames;
}

}  // namespace dsp
