/*
 * Runs each sample through one band-pass per band, follows the level of each band's output and
 * stores the levels as bytes in a ring, from which Read fetches a moment. Configure has to come
 * before the first Process: it sets the rate and, through Restart, designs the filters and clears
 * the memory taken in the constructor. Read also changes state, as it lowers the stored peaks.
 */
#include "dsp/engine/bundle/spectrum_analyser.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "dsp/engine/bundle/bundle_config.h"

namespace dsp {
namespace {

constexpr int kEntryMs = 20;

// Levels look at one of this many samples, by rate index.
constexpr int kLookEvery[] = {5, 7, 8, 10, 15, 16, 21, 30, 32};

// About 2048 * 10^(gain / 20), from -15 dB.
constexpr int32_t kWeights[] = {364,  408,  458,  514,  577,  647,  726,  815,   914,  1026, 1151,
                                1292, 1449, 1626, 1825, 2048, 2297, 2578, 2892,  3245, 3641, 4096,
                                4584, 5144, 5772, 6476, 7266, 8153, 9148, 10264, 11576};

}  // namespace

SpectrumAnalyser::SpectrumAnalyser(BundleMemory& memory, std::span<const SpectrumBand> bands,
                                   int history_ms)
    : bands_(bands),
      entries_((history_ms + kEntryMs - 1) / kEntryMs),
      history_(memory.instance.Take<uint8_t>(entries_ * bands.size())),
      peaks_(memory.instance.Take<uint8_t>(bands.size())),
      states_(memory.persistent.Take<State>(bands.size())),
      filters_(memory.coefficients.Take<BandPass>(bands.size())) {}

void SpectrumAnalyser::Configure(int rate_index, int decay) {
  if (rate_index != rate_index_) Restart(rate_index);

  // A level rises with 66.01 ms and falls with 194.39 ms; each step of decay is
  // seven times faster.
  double seconds = double(kLookEvery[rate_index]) / kBundleRates[rate_index] * std::pow(7, decay);
  double rising = std::exp(-seconds / 0.06601);
  double falling = std::exp(-seconds / 0.19439);
  // Together these choose the speed by the sign of the change without a branch. For a rise the two
  // terms add up to -rising * change, for a fall to falling * |change|.
  keep_ = static_cast<int32_t>(std::floor(-(rising + falling) / 2 * 0x1p31));
  rise_ = static_cast<int32_t>(std::floor((falling - rising) * 0x1p31));
}

void SpectrumAnalyser::Restart(int rate_index) {
  rate_index_ = rate_index;
  // Nine bands at 44100 Hz lie 22050 / 10 = 2205 Hz apart, and the last stays below half the rate.
  const int spacing = kBundleRates[rate_index] / 2 / static_cast<int>(bands_.size() + 1);
  for (size_t i = 0; i < bands_.size(); ++i) {
    filters_[i] = DesignBandPass(rate_index, static_cast<int>(i + 1) * spacing, bands_[i].q, 0);
  }
  std::fill_n(states_, bands_.size(), State{});
  std::fill_n(history_, entries_ * bands_.size(), 0);
  std::fill_n(peaks_, bands_.size(), 0);
  next_entry_ = until_look_ = since_entry_ = last_entry_ms_ = 0;
}

void SpectrumAnalyser::FollowLevels() {
  for (size_t i = 0; i < bands_.size(); ++i) {
    State& s = states_[i];
    int32_t band = s.filter.y1 >> 16;
    // At 0 dB the weight is 2048, and 2048 >> 10 = 2 makes up for the halved input.
    int32_t value = std::min(std::abs(kWeights[bands_[i].gain + 15] * band >> 10), 32767);
    int64_t change = value - s.level;
    int64_t level = value + (keep_ * change >> 31) + (rise_ * std::abs(change >> 1) >> 31);
    s.level = static_cast<int32_t>(std::clamp<int64_t>(level, 0, 32767));
  }
}

void SpectrumAnalyser::StoreLevels() {
  uint8_t* entry = history_ + next_entry_ * bands_.size();
  // 32767 >> 7 is 255, so the level fits a byte.
  for (size_t i = 0; i < bands_.size(); ++i) entry[i] = static_cast<uint8_t>(states_[i].level >> 7);
  next_entry_ = (next_entry_ + 1) % entries_;
}

void SpectrumAnalyser::Process(const int16_t* stereo, int frames) {
  const int rate = kBundleRates[rate_index_];
  const int look_every = kLookEvery[rate_index_];
  const int entry_every = rate * kEntryMs / 1000;
  for (int i = 0; i < frames; ++i) {
    // Half the mono sample, with 16 more bits.
    int32_t x = ((stereo[2 * i] + stereo[2 * i + 1]) >> 2) * (1 << 16);
    for (size_t band = 0; band < bands_.size(); ++band) {
      filters_[band].Process(states_[band].filter, x);
    }
    if (until_look_-- > 0) continue;
    until_look_ = look_every - 1;
    FollowLevels();
    since_entry_ += look_every;
    if (since_entry_ < entry_every) continue;
    // Keeps the remainder, so that entries don't drift. At 44100 Hz an entry is due every 882
    // samples but looks come every 30: the first is stored at 900 and 18 carry over.
    since_entry_ -= entry_every;
    StoreLevels();
    last_entry_ms_ = i * 1000 / rate;
  }
}

void SpectrumAnalyser::Read(int time, uint8_t* levels, uint8_t* peaks) {
  // Counts back from the place to be written next, so 1 is the newest entry; 0 means that the time
  // isn't before it.
  const int back = time <= last_entry_ms_ ? (last_entry_ms_ - time + kEntryMs - 1) / kEntryMs : 0;
  const size_t count = bands_.size();
  if (back < 1 || back > entries_) {
    std::fill_n(levels, count, 0);
    std::fill_n(peaks, count, 0);
    return;
  }
  std::copy_n(history_ + (next_entry_ - back + entries_) % entries_ * count, count, levels);
  for (size_t i = 0; i < count; ++i) {
    // Falls by about 4 near 0 and by 1 near 255.
    int fallen = (4247535 - 16657 * peaks_[i]) >> 14;
    // Without this a peak near 255 would stay for good: at 254 `fallen` is 1, which gives 254
    // again.
    if (fallen == 255 - peaks_[i]) ++fallen;
    peaks_[i] = std::max<int>(levels[i], 255 - std::min(fallen, 255));
    peaks[i] = peaks_[i];
  }
}

}  // namespace dsp
