#include "playcore/audio/effects/equalizer_bank.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "playcore/audio/effects/fixed_point.h"

namespace playcore {
namespace {

// With all bands at +24 dB.
std::vector<int32_t> Boost(std::vector<int32_t> stereo) {
  EqualizerBank bank;
  for (int band = 0; band < EqualizerBank::kBands; ++band) bank.SetGain(band, 15.85);
  bank.Process(stereo.data(), static_cast<int>(stereo.size()) / 2);
  return stereo;
}

// The loudest sound that can come out: all echoes of the past add up in the
// last frame. The sum is 55 times full scale, and 32 bits hold 32 times.
TEST(EqualizerBank, ClipsWhatLeaves32Bits) {
  constexpr int kFrames = 20000;
  std::vector<int32_t> impulse(2 * kFrames);
  impulse[0] = fixed_point::kOne;
  const std::vector<int32_t> response = Boost(impulse);
  std::vector<int32_t> worst(2 * kFrames);
  for (int i = 0; i < kFrames; ++i) {
    const bool positive = response[2 * (kFrames - 1 - i)] > 0;
    worst[2 * i] = positive ? fixed_point::kOne - 1 : -fixed_point::kOne;
    worst[2 * i + 1] = positive ? -fixed_point::kOne : fixed_point::kOne - 1;
  }
  const std::vector<int32_t> boosted = Boost(worst);
  constexpr int32_t kHighest = std::numeric_limits<int32_t>::max();
  EXPECT_EQ(boosted[2 * kFrames - 2], kHighest);
  EXPECT_EQ(boosted[2 * kFrames - 1], -kHighest);
}

}  // namespace
}  // namespace playcore
