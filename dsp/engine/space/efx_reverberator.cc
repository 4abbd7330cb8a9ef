/*
 * Turns a preset record into delays, gains and filter coefficients, then runs a mono signal
 * through them sample by sample. Rebuild sizes the delay lines for a rate, and Apply computes the
 * rest without touching the stored signal. In Process each sample is filtered, modulated and
 * written to the master delay, whose two taps feed the early reflections and the late reverb with
 * its echo. All delay lines share position_ as their clock.
 */
#include "dsp/engine/space/efx_reverberator.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

namespace dsp {
namespace {

constexpr double kPi = std::numbers::pi;

// Delays in seconds. The late lines stretch with the density, up to five times.
constexpr double kModulation = 0.2;
// Must hold the reflections delay and the late delay together: a tap beyond the line's size wraps
// round and reads a newer sample.
constexpr double kMasterDelay = 0.4;
constexpr double kEarly[] = {0.0015, 0.0045, 0.0135, 0.0405};
constexpr double kDecorrelator = 0.0633;
constexpr double kLateAllPass[] = {0.0151, 0.0167, 0.0183, 0.0200};
constexpr double kLate[] = {0.0211, 0.0311, 0.0461, 0.0680};
constexpr double kEchoAllPass = 0.0133;
constexpr double kEcho = 0.25;

uint32_t Nearest(double samples) { return static_cast<uint32_t>(std::lrint(samples)); }

double Stretch(const EfxReverbProperties& record) { return 1 + 4 * record.flDensity; }

// The gain that a loop of `length` seconds needs to fall by 60 dB in `time`.
double DecayCoefficient(double length, double time) { return std::pow(0.001, length / time); }

// The one-pole coefficient whose gain is `gain` where the cosine is `cw`.
double LowPassCoefficient(double gain, double cw) {
  // Near 1 the division by 1 - gain below breaks down; a coefficient of 0 passes everything.
  if (gain >= 0.9999) return 0;
  // A gain of 0 would give the coefficient 1, a pole that never follows its input.
  gain = std::max(gain, 0.001);
  // The root below 1 of (1 - a)^2 = gain * (1 + a^2 - 2 * a * cw), so `gain` is a ratio of power.
  // For gain 0.5 and cw 0 it is 0.268.
  return (1 - gain * cw - std::sqrt(2 * gain * (1 - cw) - gain * gain * (1 - cw * cw))) /
         (1 - gain);
}

double CosineOfReference(const EfxReverbProperties& record, int rate) {
  return std::cos(2 * kPi * record.flHFReference / rate);
}

// High frequencies decay at least as fast as in the air.
double HighFrequencyRatio(const EfxReverbProperties& record) {
  double ratio = record.flDecayHFRatio;
  if (!record.iDecayHFLimit || record.flAirAbsorptionGainHF >= 1) return ratio;
  // The time that sound at 343.3 m/s needs to lose 60 dB to the air, over the decay time. A gain
  // of 0.994 per metre takes 3.34 s, so a decay of 10 s limits the ratio to 0.33.
  double limit = 1 / (std::log10(record.flAirAbsorptionGainHF) * record.flDecayTime /
                      std::log10(0.001) * 343.3);
  return std::min(ratio, std::max(limit, 0.1));
}

// Makes high frequencies decay faster in a loop of `length` seconds.
double Damping(const EfxReverbProperties& record, double length, int rate) {
  double ratio = HighFrequencyRatio(record);
  if (ratio >= 1) return 0;
  // What high frequencies must lose per round beyond the loop's own coefficient: for 0.1 s, a
  // decay of 1 s and a ratio of 0.5, 0.251 / 0.501 = 0.5. It is squared below because a single
  // pole takes its gain as power.
  double gain = DecayCoefficient(length, record.flDecayTime * ratio) /
                DecayCoefficient(length, record.flDecayTime);
  return std::min(LowPassCoefficient(gain * gain, CosineOfReference(record, rate)), 0.98);
}

// The right speaker's share of the power of a source at an angle, in radians
// clockwise from the front. The speakers stand at -30 and 30 degrees.
double RightShare(double angle) {
  constexpr double kSpeaker = kPi / 6;
  angle = std::remainder(angle, 2 * kPi);
  if (std::abs(angle) <= kSpeaker) return (angle + kSpeaker) / (2 * kSpeaker);
  // Counts clockwise from the right speaker round the back, where the share falls evenly from 1 to
  // 0 over 300 degrees: 90 degrees gives 1 - 60 / 300 = 0.8, and 180 gives 0.5.
  double past_right = angle > 0 ? angle - kSpeaker : angle + 2 * kPi - kSpeaker;
  return 1 - past_right / (2 * kPi - 2 * kSpeaker);
}

// A pan vector's direction is where the sound comes from, its length how narrow
// it is: 0 is all around, 1 a point.
std::array<float, 2> PanGains(const float (&pan)[3]) {
  // Longer vectors are cut to length 1. Height counts in the length but not in x and z, so it only
  // widens the source.
  double length = std::max(1.0f, std::hypot(pan[0], pan[1], pan[2]));
  double x = pan[0] / length, z = pan[2] / length;
  double half_width = (1 - std::hypot(x, z)) * kPi;
  if (half_width >= kPi) return {1, 1};
  constexpr int kSteps = 64;
  double right = 0;
  for (int i = 0; i <= kSteps; ++i) {
    // Averages 65 directions across the arc. The shares are power, hence the roots below: a point
    // at 90 degrees gets 0.447 on the left and 0.894 on the right.
    right += RightShare(std::atan2(x, z) + half_width * (2.0 * i / kSteps - 1)) / (kSteps + 1);
  }
  return {static_cast<float>(std::sqrt(1 - right)), static_cast<float>(std::sqrt(right))};
}

}  // namespace

void EfxReverberator::DelayLine::Rebuild(double seconds, int rate) {
  // The power of two lets a mask wrap positions, even when the 32-bit counter overflows. 0.4 s at
  // 44100 Hz is 17640 samples and takes 32768.
  uint32_t size = std::bit_ceil(Nearest(seconds * rate) + 1);
  samples_.assign(size, 0.0f);
  mask_ = size - 1;
}

void EfxReverberator::Rebuild(int rate) {
  *this = EfxReverberator();
  // Must come after the assignment, which resets it to 0.
  rate_ = rate;
  modulator_.line.Rebuild(kModulation + 1.0 / rate, rate);
  modulator_.coefficient = static_cast<float>(std::pow(0.048, 100000.0 / rate));
  master_delay_.Rebuild(kMasterDelay, rate);
  decorrelator_.Rebuild(kDecorrelator, rate);
  for (int i = 0; i < kLines; ++i) {
    early_[i].line.Rebuild(kEarly[i], rate);
    early_[i].offset = static_cast<uint32_t>(kEarly[i] * rate);
    // Sized for density 1, so that Apply can move the offset without a new buffer.
    late_[i].line.Rebuild(5 * kLate[i], rate);
    late_all_pass_[i].line.Rebuild(kLateAllPass[i], rate);
    late_all_pass_[i].offset = static_cast<uint32_t>(kLateAllPass[i] * rate);
  }
  echo_.line.Rebuild(kEcho, rate);
  echo_all_pass_.line.Rebuild(kEchoAllPass, rate);
  echo_all_pass_.offset = Nearest(kEchoAllPass * rate);
}

void EfxReverberator::Apply(const EfxReverbProperties& record) {
  for (OnePole& pole : input_low_pass_) {
    pole.coefficient =
        static_cast<float>(LowPassCoefficient(record.flGainHF, CosineOfReference(record, rate_)));
  }
  ApplyModulation(record);
  taps_[0] = Nearest(record.flReflectionsDelay * rate_);
  taps_[1] = Nearest((record.flReflectionsDelay + record.flLateReverbDelay) * rate_);
  ApplyEarly(record);
  ApplyLate(record);
  ApplyEcho(record);
  early_pan_ = PanGains(record.flReflectionsPan);
  late_pan_ = PanGains(record.flLateReverbPan);
}

void EfxReverberator::ApplyModulation(const EfxReverbProperties& record) {
  uint32_t range = std::max(Nearest(record.flModulationTime * rate_), 1u);
  // Keeps the phase when the period changes: 500 of 1000 becomes 1000 of 2000. The range is at
  // least 1 because it divides here and in Process.
  modulator_.index = static_cast<uint32_t>(uint64_t{modulator_.index} * range / modulator_.range);
  modulator_.range = range;
  modulator_.depth = record.flModulationDepth * 0.1f * record.flModulationTime / 4 * rate_;
}

void EfxReverberator::ApplyEarly(const EfxReverbProperties& record) {
  early_gain_ = 0.5f * record.flGain * record.flReflectionsGain;
  for (int i = 0; i < kLines; ++i) {
    // A late delay of 0 makes the exponent infinite and the coefficient 0, so the early lines
    // return nothing.
    early_[i].coefficient =
        static_cast<float>(DecayCoefficient(kEarly[i], record.flLateReverbDelay));
  }
}

void EfxReverberator::ApplyLate(const EfxReverbProperties& record) {
  const double stretch = Stretch(record);
  for (size_t i = 0; i < decorrelator_offsets_.size(); ++i) {
    decorrelator_offsets_[i] = Nearest(0.15 * (1 << i) * kLate[0] * stretch * rate_);
  }

  // The lines mix through a rotation: diffusion 0 keeps them apart, 1 spreads
  // each over all four.
  const double root = std::sqrt(3.0);
  // Diffusion 1 gives 60 degrees, where a line keeps cos = 0.5 and takes sin / root = 0.5 from
  // each other one. The squares add up to 1 at any angle, so mixing adds no energy. LateReverb
  // mixes with the ratio of the two; the common factor `own` sits in late_gain_ and in the line
  // coefficients.
  const double angle = record.flDiffusion * std::atan(root);
  const double own = std::cos(angle);
  mix_ = static_cast<float>(std::sin(angle) / root / own);

  late_gain_ = static_cast<float>(record.flGain * record.flLateReverbGain * own);
  // 0.041575 is the mean of kLate. A loop with coefficient c builds noise up to 1 / (1 - c * c) of
  // its power, and this root evens that out between short and long decays.
  late_density_gain_ = static_cast<float>(
      std::sqrt(1 - std::pow(DecayCoefficient(0.041575 * stretch, record.flDecayTime), 2)));
  for (int i = 0; i < kLines; ++i) {
    late_all_pass_[i].feed = 0.5f * record.flDiffusion * record.flDiffusion;
    late_all_pass_[i].coefficient =
        static_cast<float>(DecayCoefficient(kLateAllPass[i], record.flDecayTime));
    const double length = kLate[i] * stretch;
    late_[i].offset = Nearest(length * rate_);
    late_[i].coefficient = static_cast<float>(DecayCoefficient(length, record.flDecayTime) * own);
    late_low_pass_[i].coefficient = static_cast<float>(Damping(record, length, rate_));
  }
}

void EfxReverberator::ApplyEcho(const EfxReverbProperties& record) {
  const double coefficient = DecayCoefficient(record.flEchoTime, record.flDecayTime);
  echo_.offset = Nearest(record.flEchoTime * rate_);
  echo_.coefficient = static_cast<float>(coefficient);
  echo_density_gain_ = static_cast<float>(std::sqrt(1 - coefficient * coefficient));
  echo_all_pass_.feed = 0.5f * record.flDiffusion * record.flDiffusion;
  echo_all_pass_.coefficient =
      static_cast<float>(DecayCoefficient(kEchoAllPass, record.flDecayTime));
  echo_low_pass_.coefficient = static_cast<float>(Damping(record, record.flEchoTime, rate_));
  echo_gain_ = record.flGain * record.flLateReverbGain * record.flEchoDepth;
  beside_echo_gain_ = 1 - (1 - record.flDiffusion) * record.flEchoDepth / 2;
}

float EfxReverberator::AllPass::Process(uint32_t position, float x) {
  const float delayed = line.Read(position - offset);
  const float fed = feed * x;
  line.Write(position, x + feed * (delayed - fed));
  return coefficient * delayed - fed;
}

float EfxReverberator::Modulator::Process(uint32_t position, float x) {
  // Glides towards the depth, so that a new record doesn't make the delay jump.
  filter += (depth - filter) * coefficient;
  const float sway = 1 - std::cos(static_cast<float>(2 * kPi) * index / range);
  // The line is read before x is written, so the delay must be at least 1. It sways between 1 and
  // 1 + 2 * filter.
  const float delay = 1 + filter * sway;
  const uint32_t whole = Nearest(delay);
  const float a = line.Read(position - whole);
  const float b = line.Read(position - whole - 1);
  line.Write(position, x);
  index = (index + 1) % range;
  return a + (b - a) * (delay - whole);
}

float EfxReverberator::LowPassInput(float x) {
  for (OnePole& pole : input_low_pass_) x = pole.Process(x);
  return x;
}

EfxReverberator::Lines EfxReverberator::EarlyReflections(float x) {
  Lines lines;
  for (int i = 0; i < kLines; ++i) lines[i] = early_[i].Read(position_);
  // Half the sum minus the line itself keeps the energy: lines of 1, 0, 0, 0 go on as -0.5, 0.5,
  // 0.5, 0.5.
  const float sum = (lines[0] + lines[1] + lines[2] + lines[3]) * 0.5f + x;
  for (int i = 0; i < kLines; ++i) {
    lines[i] = sum - lines[i];
    early_[i].line.Write(position_, lines[i]);
    lines[i] *= early_gain_;
  }
  return lines;
}

EfxReverberator::Lines EfxReverberator::LateReverb(float x) {
  Lines taps;
  taps[0] = x * late_density_gain_;
  decorrelator_.Write(position_, taps[0]);
  for (int i = 1; i < kLines; ++i) {
    taps[i] = decorrelator_.Read(position_ - decorrelator_offsets_[i - 1]);
  }

  // Each line goes on as another one's neighbour.
  constexpr int kOrder[] = {2, 0, 3, 1};
  Lines d;
  for (int i = 0; i < kLines; ++i) {
    // kOrder names each line once, so each low-pass runs once per sample. It goes with the line it
    // was computed for, while the all-pass belongs to the place.
    const int from = kOrder[i];
    const float low = late_low_pass_[from].Process(taps[from] + late_[from].Read(position_));
    d[i] = late_all_pass_[i].Process(position_, low);
  }

  Lines lines{d[0] + mix_ * (d[1] - d[2] + d[3]), d[1] + mix_ * (-d[0] + d[2] + d[3]),
              d[2] + mix_ * (d[0] - d[1] + d[3]), d[3] + mix_ * (-d[0] - d[1] - d[2])};
  for (int i = 0; i < kLines; ++i) {
    // Stored before the output gain, which must not act on the loop.
    late_[i].line.Write(position_, lines[i]);
    lines[i] *= late_gain_;
  }
  return lines;
}

void EfxReverberator::Echo(float x, Lines* late) {
  float echo = echo_.Read(position_);
  for (float& line : *late) line = beside_echo_gain_ * line + echo_gain_ * echo;
  echo = echo_low_pass_.Process(echo + echo_density_gain_ * x);
  echo_.line.Write(position_, echo_all_pass_.Process(position_, echo));
}

void EfxReverberator::Process(const float* input, float* frames, int count) {
  for (int i = 0; i < count; ++i, ++position_) {
    // Written before the taps are read, so a delay of 0 gets the current sample.
    master_delay_.Write(position_, modulator_.Process(position_, LowPassInput(input[i])));
    const Lines early = EarlyReflections(master_delay_.Read(position_ - taps_[0]));
    const float late_input = master_delay_.Read(position_ - taps_[1]);
    Lines late = LateReverb(late_input);
    Echo(late_input, &late);
    for (int c = 0; c < 2; ++c) {
      frames[2 * i + c] += early_pan_[c] * early[c] + late_pan_[c] * late[c];
    }
  }
}

}  // namespace dsp
