/*
 * Checks the whole chain of bank, limiter and width conversion by the level of pure tones and by
 * comparing outputs. Equalize cuts sound into blocks as a player would, and GainAt measures the
 * change of one frequency. The expected gains follow from overlapping bands, so they differ from
 * the decibels set.
 */
#include "playcore/audio/effects/equalizer.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "common/pcm_conversion.h"
#include "playcore/audio/testing/test_tones.h"

namespace playcore {
namespace {

constexpr int kRate = 44100;

std::vector<int16_t> Equalize(Equalizer* equalizer, std::vector<int16_t> stereo, int rate) {
  constexpr int kBlock = 2 * 1470;  // as the filter cuts them
  for (size_t i = 0; i < stereo.size(); i += kBlock) {
    // The last block may be shorter; two bytes make a sample.
    int bytes = static_cast<int>(std::min<size_t>(kBlock, stereo.size() - i) * 2);
    equalizer->Process(stereo.data() + i, &bytes, rate, 2, 16);
  }
  return stereo;
}

// How much louder a quiet tone comes out.
double GainAt(Equalizer* equalizer, double frequency, int rate) {
  equalizer->Reset();
  // At a tenth of full scale even a gain of 12 dB, about 4 times, stays below the limiter's
  // threshold, so the filters alone are measured.
  const std::vector<int16_t> tone = StereoTone(frequency, rate, 2 * rate, 0.1);
  return ToneLevel(Equalize(equalizer, tone, rate), frequency, rate, rate) -
         ToneLevel(tone, frequency, rate, rate);
}

class EqualizerTest : public testing::Test {
 protected:
  scoped_refptr<Equalizer> equalizer_ = new Equalizer;
};

TEST_F(EqualizerTest, FlatSettingIsNearlyFlat) {
  // 1120 Hz lies midway between the centres 1000 and 1250, where two bands share the tone.
  for (double frequency : {25, 40, 80, 160, 500, 800, 1000, 1120, 2500, 5000, 8000, 10000}) {
    SCOPED_TRACE(frequency);
    const double gain = GainAt(equalizer_.get(), frequency, kRate);
    EXPECT_LT(gain, 0.8);
    EXPECT_GT(gain, -1.8);
  }
  EXPECT_NEAR(GainAt(equalizer_.get(), 1000, kRate), 0.3, 0.05);
}

TEST_F(EqualizerTest, DelaysBy255Frames) {
  const auto heard = Equalize(equalizer_.get(), StereoTone(1000, kRate, 1000, 0.1), kRate);
  // Two values a frame, hence 2 * 255 zeros.
  EXPECT_TRUE(std::all_of(heard.begin(), heard.begin() + 2 * 255, [](int x) { return x == 0; }));
  // The 45 frames looked at hold one period of the tone, 44.1 frames, so its crest must be among
  // them.
  EXPECT_GT(*std::max_element(heard.begin() + 2 * 255, heard.begin() + 2 * 300), 1000);
}

TEST_F(EqualizerTest, BandActsAtItsFrequencyAtEveryRate) {
  // Counted from 0, band 17 is the one at 1000 Hz.
  equalizer_->SetBand(17, 12);
  for (int rate : {44100, 96000, 48000}) {  // one after the other, as songs come
    SCOPED_TRACE(rate);
    // The flat sum there is 0.3 dB, or 1.035. Raising one band from 1 to 3.98 adds 2.98 * 0.636 =
    // 1.90, which makes 2.93, or 9.3 dB.
    EXPECT_NEAR(GainAt(equalizer_.get(), 1000, rate), 9.3, 0.1);
    EXPECT_NEAR(GainAt(equalizer_.get(), 500, rate), 0.9, 0.1);
  }
}

TEST_F(EqualizerTest, LowRatesKeepTheBandsOfTheRateBefore) {
  equalizer_->SetBand(17, 12);
  // The filters are still those for 44,100 Hz, so the band is found at 500 Hz.
  EXPECT_NEAR(GainAt(equalizer_.get(), 1000 * 22050.0 / 44100, 22050), 9.3, 0.1);
}

TEST_F(EqualizerTest, BandsAndGainsStayInTheirRanges) {
  // Must act as band 30 at 24 dB. The tone of 19,000 Hz is near that band's 20,000, so a wrong
  // band or gain would be heard.
  equalizer_->SetBand(40, 30);
  scoped_refptr<Equalizer> expected = new Equalizer;
  expected->SetBand(30, 24);
  const auto tone = StereoTone(19000, kRate, 4410, 0.1);
  EXPECT_EQ(Equalize(equalizer_.get(), tone, kRate), Equalize(expected.get(), tone, kRate));
}

TEST_F(EqualizerTest, WorksOnEveryWidth) {
  const std::vector<int16_t> tone = StereoTone(1000, kRate, 4410, 0.5);
  std::vector<int16_t> expected = Equalize(equalizer_.get(), tone, kRate);
  for (int bits : {8, 24, 32}) {
    SCOPED_TRACE(bits);
    std::vector<uint8_t> block(tone.size() * bits / 8);
    zenmo::ConvertPcmSamples(tone.data(), tone.size(), 16, false, block.data(), bits, false);
    int bytes = block.size();
    // A new one for each width, as the filter history of the last run would change the result.
    scoped_refptr<Equalizer> equalizer = new Equalizer;
    EXPECT_EQ(equalizer->Process(block.data(), &bytes, kRate, 2, bits), 1);
    std::vector<int16_t> heard(tone.size());
    zenmo::ConvertPcmSamples(block.data(), tone.size(), bits, false, heard.data(), 16, false);
    // One step of 8 bits is 256 in 16-bit units, and two steps are allowed.
    const int allowed = bits == 8 ? 2 * 256 : 1;
    for (size_t i = 0; i < heard.size(); ++i) ASSERT_NEAR(heard[i], expected[i], allowed) << i;
  }
}

TEST_F(EqualizerTest, LeavesWhatIsNotStereo) {
  std::vector<int16_t> block = StereoTone(1000, kRate, 600, 0.5);
  const std::vector<int16_t> before = block;
  int bytes = block.size() * 2;
  for (int channels : {1, 6}) equalizer_->Process(block.data(), &bytes, kRate, channels, 16);
  EXPECT_EQ(block, before);
}

TEST(Equalizer, IgnoresAGainThatIsNoNumber) {
  std::vector<int16_t> sound[2];
  for (int i = 0; i < 2; ++i) {
    scoped_refptr<Equalizer> equalizer = new Equalizer;
    if (i == 1) equalizer->SetBand(17, NAN);
    // The ramp repeats after 88 values, or 44 frames, which is about 1002 Hz: right where band 17
    // would show a changed gain.
    for (int n = 0; n < 4000; ++n) sound[i].push_back(static_cast<int16_t>(n % 88));
    int bytes = 8000;
    equalizer->Process(sound[i].data(), &bytes, 44100, 2, 16);
  }
  EXPECT_EQ(sound[0], sound[1]);
}

}  // namespace
}  // namespace playcore
