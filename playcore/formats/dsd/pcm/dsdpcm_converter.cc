/*
 * Sets up a chain of filters for a pair of rates and runs each channel through its own copy of it.
 * A plan names the chain; init builds it, works out its delay and sets the gain, and convert feeds
 * the bits to the first filter and its output through the half-band filters in turn. The float
 * output is made from the integer one. A successful init must come before convert, which divides
 * by the channel count and the ratio.
 */
#include "playcore/formats/dsd/pcm/dsdpcm_converter.h"

#include <algorithm>
#include <cmath>

#include "playcore/formats/dsd/pcm/dsd_filter_tables.h"

namespace playcore {
namespace {

// The filters on the way from one rate to another: the first, some short
// half-band filters, and a long one that shapes the edge of the audible band.
struct Plan {
  // This, doubled for each half-band filter, must equal the DSD rate over the PCM rate: 16 with
  // one short and one long filter gives 64.
  int bits_per_output;
  int short_half_bands;
  bool long_half_band;
  int sign;  // some ways turn the sound's polarity
};

// By DSD rate, then by PCM rate, both doubling.
constexpr Plan kPlans[4][4] = {
    {{16, 1, true, 1}, {8, 1, true, 1}, {8, 0, true, -1}, {8, 0, false, 1}},
    {{16, 2, true, -1}, {16, 1, true, 1}, {16, 0, true, -1}, {16, 0, false, 1}},
    {{16, 3, true, 1}, {16, 2, true, 1}, {16, 1, true, 1}, {16, 0, true, 1}},
    {{16, 4, true, 1}, {16, 3, true, 1}, {16, 2, true, 1}, {16, 1, true, 1}},
};

// Which of lowest, 2, 4 and 8 times lowest a rate is, or -1.
int RateIndex(int rate, int lowest) {
  for (int i = 0; i < 4; ++i) {
    if (rate == lowest << i) return i;
  }
  return -1;
}

}  // namespace

int dsdpcm_converter_i::init(int channels, int dsd_rate, int pcm_rate) {
  const int dsd_index = RateIndex(dsd_rate, 2822400);
  const int pcm_index = RateIndex(pcm_rate, 44100);
  // The checks come before any member changes, so a refused init leaves the converter as it was.
  if (dsd_index < 0) return -1;
  if (pcm_index < 0) return -2;
  if (channels < 1 || channels > kMaxChannels) return -3;

  const Plan& plan = kPlans[dsd_index][pcm_index];
  Channel channel{BitDecimator(plan.bits_per_output), {}};
  channel.others.assign(plan.short_half_bands, HalfBandDecimator(kDsdHalfBand27));
  if (plan.long_half_band) channel.others.emplace_back(kDsdHalfBand151);

  double delay = channel.first.delay();
  // Each filter halves the rate, so the delay so far counts half as many samples. With no
  // half-band filter, 8 bits per output give 79 / 16 = 4.9375, and delay_ becomes 3.9375.
  for (const HalfBandDecimator& stage : channel.others) delay = delay / 2 + stage.delay();
  delay_ = static_cast<float>(delay - 1);

  // The copies start with fresh filters, which drops the past of an earlier sound.
  channels_.assign(channels, channel);
  ratio_ = dsd_rate / pcm_rate;
  base_gain_ = std::pow(10.0f, 0.6f) * 0x1p23f * plan.sign;
  gain_ = static_cast<int>(base_gain_);
  started_ = false;
  return 0;
}

int dsdpcm_converter_i::set_gain(float decibels) {
  // Counts from the base gain, so repeated calls don't add up.
  gain_ = static_cast<int>(base_gain_ * std::pow(10.0f, decibels / 20));
  return gain_;
}

int dsdpcm_converter_i::convert(const uint8_t* dsd, int32_t* pcm, int bytes) {
  const size_t channels = channels_.size();
  // For 9408 bytes in 2 channels at a ratio of 64: 4704 bytes each, 37632 bits, 588 frames.
  const size_t frames = bytes / channels * 8 / ratio_;
  for (size_t c = 0; c < channels; ++c) {
    auto& [first, others] = channels_[c];
    size_t size = frames << others.size();
    samples_.resize(size);
    first.Process(dsd + c, channels, samples_);
    for (HalfBandDecimator& stage : others) {
      size /= 2;
      // Works in place: each pass leaves its output in the first half of what it read.
      stage.Process(samples_.data(), std::span(samples_).first(size));
    }
    for (size_t i = 0; i < frames; ++i) {
      // A sample of 2^28 at the base gain, about 3.981 x 2^23, comes to 0.995 x 2^31.
      double scaled = gain_ * 0x1p-22 * samples_[i];
      // Converting a double that doesn't fit an int32_t is undefined, so louder sound is clipped
      // first.
      pcm[i * channels + c] = static_cast<int32_t>(std::clamp(scaled, -0x1p31, 0x1p31 - 1));
    }
  }
  started_ = true;
  return static_cast<int>(frames * channels);
}

int dsdpcm_converter_i::convert(const uint8_t* dsd, float* pcm, int bytes) {
  integers_.resize(bytes * 8 / ratio_);
  int count = convert(dsd, integers_.data(), bytes);
  for (int i = 0; i < count; ++i) pcm[i] = integers_[i] * 0x1p-31f;
  return count;
}

}  // namespace playcore
