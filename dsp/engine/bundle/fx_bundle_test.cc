/*
 * Plays noise, tones and constant signals through a bundle to check its delay, fades, refusals and
 * gains, and compares the filter designs with fixed integers. Play feeds a signal through in
 * place, in calls of chosen lengths; LargestDifference and ToneGain then compare what came out
 * with what went in. The tests start from kPlain where they can and change one thing, so that a
 * difference has one cause. A bundle carries its sound from one call to the next, so ToneGain can
 * reuse one only because it leaves out the first half of its tone.
 */
#include "dsp/engine/bundle/fx_bundle.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "dsp/engine/bundle/owned_bundle.h"
#include "dsp/engine/pcm16.h"
#include "dsp/engine/testing/test_signals.h"

namespace dsp {
namespace {

constexpr int k44100 = 7;
constexpr BundleInstanceParams kManaged{.buffer_mode = BundleInstanceParams::kManaged};
constexpr BundleInstanceParams kUnmanaged{.buffer_mode = BundleInstanceParams::kUnmanaged};

// Nothing on but what always runs.
const BundleConfig kPlain{.rate_index = k44100, .source_format = BundleConfig::kStereo};

std::vector<int16_t> Pcm(const std::vector<float>& samples) {
  std::vector<int16_t> pcm(samples.size());
  std::transform(samples.begin(), samples.end(), pcm.begin(), ToPcm16);
  return pcm;
}

// Runs the signal through in calls of these lengths, over and over.
std::vector<int16_t> Play(OwnedBundle& bundle, std::vector<int16_t> samples,
                          std::vector<int> calls = {1024}) {
  // The samples came by value, so the caller's signal survives for comparison although Process
  // overwrites its input here. The list of calls must not be empty, and needs a length above 0 or
  // the loop would not end.
  int frames = static_cast<int>(samples.size() / 2);
  for (int done = 0, i = 0; done < frames; ++i) {
    // The last call is cut to what is left, so an unmanaged bundle needs a total that is a
    // multiple of four too.
    int count = std::min(calls[i % calls.size()], frames - done);
    int16_t* place = &samples[2 * done];
    EXPECT_EQ(bundle->Process(place, place, count), BundleResult::kOk);
    done += count;
  }
  return samples;
}

// Compares from frame `from` on, taking `a` to be `delay` frames late. `from` must be at least
// `delay`, or the index into `b` would start below 0.
int LargestDifference(const std::vector<int16_t>& a, const std::vector<int16_t>& b, int from,
                      int delay = 0) {
  int largest = 0;
  for (size_t i = 2 * from; i < a.size(); ++i) {
    largest = std::max(largest, std::abs(a[i] - b[i - 2 * delay]));
  }
  return largest;
}

// What a tone gains, once all has settled.
double ToneGain(OwnedBundle& bundle, double frequency, int channel = 0) {
  // One second at 44100 Hz, measured over its second half only: half a second is ample for gains
  // that glide within 100 ms.
  auto tone = Pcm(StereoSine(frequency, 0.1, 44100));
  auto result = Play(bundle, tone);
  return Decibels(Rms(result, channel, 22050, 44100) / Rms(tone, channel, 22050, 44100));
}

TEST(FxBundle, ManagedCallsOfAnyLengthComeBackWhole16FramesLate) {
  auto noise = Pcm(StereoNoise(0.5, 44100));
  OwnedBundle reference(kManaged);
  reference->SetConfig(kPlain);
  auto expected = Play(reference, noise);
  // 32 samples are the 16 stereo frames of the delay.
  EXPECT_THAT(std::vector(expected.begin(), expected.begin() + 32), testing::Each(0));
  EXPECT_LE(LargestDifference(expected, noise, 1000, 16), 3);  // the DC removal
  for (const std::vector<int>& calls :
       std::vector<std::vector<int>>{{1000}, {1, 15, 16, 17, 2500}, {5}}) {
    SCOPED_TRACE(testing::PrintToString(calls));
    OwnedBundle bundle(kManaged);
    bundle->SetConfig(kPlain);
    // Compared from frame 1000 on, past the fade-in, which is over by about frame 820. A
    // difference of 1 is left for rounding.
    EXPECT_LE(LargestDifference(Play(bundle, noise, calls), expected, 1000), 1);
  }
}

TEST(FxBundle, ManagedFadesInFromSilence) {
  OwnedBundle bundle(kManaged);
  bundle->SetConfig(kPlain);
  // The input is constant, so the output shows the fade itself: about half way at frame 400 and
  // complete by frame 820, some 19 ms at 44100 Hz.
  auto result = Play(bundle, std::vector<int16_t>(2 * 1024, 10000));
  EXPECT_LT(result[2 * 20], 300);
  EXPECT_NEAR(result[2 * 400], 5000, 50);
  EXPECT_NEAR(result[2 * 820], 10000, 20);
}

TEST(FxBundle, UnmanagedHasNoDelayAndWantsFours) {
  OwnedBundle bundle(kUnmanaged);
  bundle->SetConfig(kPlain);
  auto noise = Pcm(StereoNoise(0.5, 8000));
  // Compared from the very first frame, so this also shows that an unmanaged bundle doesn't fade
  // in.
  EXPECT_LE(LargestDifference(Play(bundle, noise, {2000}), noise, 0), 1);

  int16_t* data = noise.data();
  // Each of these calls breaks one rule alone: 1022 is 4 * 255 + 2, and data + 1 lies two bytes
  // past a boundary of four.
  EXPECT_EQ(bundle->Process(data, data, 1022), BundleResult::kBadFrameCount);
  EXPECT_EQ(bundle->Process(data, data + 1, 1024), BundleResult::kUnaligned);
  EXPECT_EQ(bundle->Process(data, nullptr, 1024), BundleResult::kNullPointer);
}

TEST(FxBundle, SpreadsAMonoSource) {
  OwnedBundle bundle(kUnmanaged);  // mono until told otherwise
  // Four mono samples, then room for the other half of the output. As input and output are the
  // same array, writing from the front would overwrite -200 with the second 100 before it was
  // read.
  std::vector<int16_t> samples = {100, -200, 300, -400, 0, 0, 0, 0};
  bundle->Process(samples.data(), samples.data(), 4);
  EXPECT_THAT(samples, testing::ElementsAre(100, 100, -200, -200, 300, 300, -400, -400));
}

TEST(FxBundle, AnotherSourceFormatStartsFromSilence) {
  OwnedBundle bundle(kManaged);
  bundle->SetConfig(kPlain);
  std::vector<int16_t> tone(2 * 2048, 10000);
  Play(bundle, tone);
  BundleConfig other = kPlain;
  other.source_format = BundleConfig::kMonoInStereo;
  bundle->SetConfig(other);
  auto result = Play(bundle, tone);
  // Had the bundle kept its sound, the end of the first tone would come out of the delay here.
  EXPECT_THAT(std::vector(result.begin(), result.begin() + 32), testing::Each(0));
}

TEST(FxBundle, RefusedSettingsChangeNothing) {
  OwnedBundle bundle({.max_equaliser_bands = 3});
  // The first three fill the bundle's capacity and touch limits that are still allowed: q of 25
  // and 1200, a gain of -15 and a frequency of 24000, even above half the sample rate. The fourth
  // is valid as well, so that a count of 4 is refused for the count alone.
  const EqBand bands[] = {{3, 100, 100}, {6, 1000, 25}, {-15, 24000, 1200}, {0, 20, 100}};
  BundleConfig good = kPlain;
  good.band_count = 3;
  good.bands = bands;
  ASSERT_EQ(bundle->SetConfig(good), BundleResult::kOk);

  // Starts from the good settings every time, so only the change can be the reason for a refusal.
  auto with = [&](auto change) {
    BundleConfig config = good;
    change(config);
    return bundle->SetConfig(config);
  };
  auto with_band = [&](EqBand band) {
    return with([&](auto& c) { c.band_count = 1, c.bands = &band; });
  };
  EXPECT_EQ(with([](auto& c) { c.bands = nullptr; }), BundleResult::kNullPointer);
  for (BundleResult result : {
           with([](auto& c) { c.band_count = 4; }),
           with([](auto& c) { c.rate_index = 9; }),
           with([](auto& c) { c.bass_effect_level = 16; }),
           with([](auto& c) { c.volume = 1; }),
           with([](auto& c) { c.balance = -97; }),
           with_band({0, 19, 100}),
           with_band({16, 1000, 100}),
           with_band({0, 1000, 24}),
       }) {
    EXPECT_EQ(result, BundleResult::kOutOfRange);
  }
  BundleConfig kept = bundle->GetConfig();
  // Stops here on a wrong count, before bands[1] is read.
  ASSERT_EQ(kept.band_count, 3);
  EXPECT_EQ(kept.bands[1].frequency, 1000);
  EXPECT_EQ(kept.rate_index, k44100);
}

TEST(FxBundle, ChecksWhatItIsCreatedFrom) {
  BundleMemoryTable table;
  BundleInstanceParams params;
  params.max_block = 15;
  EXPECT_EQ(FxBundle::GetMemoryTable(params, &table), BundleResult::kOutOfRange);
  params.max_block = 8191;
  ASSERT_EQ(FxBundle::GetMemoryTable(params, &table), BundleResult::kOk);
  FxBundle* bundle = nullptr;
  // The table has its sizes but no region was allocated, and Create must leave the pointer as it
  // was.
  EXPECT_EQ(FxBundle::Create(table, params, &bundle), BundleResult::kNullPointer);
  EXPECT_EQ(bundle, nullptr);
}

TEST(FxBundle, BalanceLowersOneSide) {
  OwnedBundle bundle(kManaged);
  BundleConfig config = kPlain;
  config.balance = -6;
  bundle->SetConfig(config);
  EXPECT_NEAR(ToneGain(bundle, 1000, 0), 0, 0.01);
  // Half the amplitude is -6.02 dB, which the tolerance covers.
  EXPECT_NEAR(ToneGain(bundle, 1000, 1), -6, 0.05);
}

TEST(FxBundle, VolumeMakesRoomForTheEqualiser) {
  OwnedBundle bundle({.max_equaliser_bands = 1});
  const EqBand band{9, 10000, 100};  // of which 4 dB may exceed
  BundleConfig config = kPlain;
  config.operating_mode = 1;
  config.equaliser_mode = 1;
  config.band_count = 1;
  config.bands = &band;
  config.volume = -3;
  bundle->SetConfig(config);
  // The band exceeds its 4 dB by 5, so the volume may be -5 dB at most. The -3 asked for is
  // lowered to that; the two don't add up to -8. The tone at 100 Hz lies far below the band and
  // shows the volume alone.
  EXPECT_NEAR(ToneGain(bundle, 100), -5, 0.05);

  HeadroomParams headroom = bundle->GetHeadroom();
  ASSERT_EQ(headroom.count, 2);
  headroom.mode = 0;
  bundle->SetHeadroom(headroom);
  // With headroom off, the volume asked for holds again.
  EXPECT_NEAR(ToneGain(bundle, 100), -3, 0.05);
}

TEST(FxBundle, TrebleBoostRaisesWhatLiesAbove8000Hz) {
  // A level of 99 is held to 15, while 32767 gives no boost at all. Rate index 4 is the lowest
  // that boosts, so index 3 stays flat.
  const struct {
    int rate_index, level;
    double gain;  // near half the sample rate
  } cases[] = {{7, 6, 6}, {7, 15, 15}, {7, 99, 15},  {8, 12, 12},
               {4, 6, 6}, {3, 6, 0},   {7, 32767, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.rate_index << ", " << c.level << " dB");
    OwnedBundle bundle(kManaged);
    BundleConfig config = kPlain;
    config.operating_mode = 1;
    config.rate_index = c.rate_index;
    config.treble_mode = 1;
    config.treble_level = c.level;
    bundle->SetConfig(config);
    // The tolerance leaves room for the design's level at 0 Hz, which is up to 0.08 dB too low.
    EXPECT_NEAR(ToneGain(bundle, 100), 0, 0.15);
    // ToneGain makes its tone for 44100 Hz whatever the rate index, so this is 97.5% of half the
    // sample rate in every case; at index 8 it stands for 23400 Hz.
    EXPECT_NEAR(ToneGain(bundle, 21500), c.gain, 0.4);
  }
}

TEST(TrebleBoost, HasItsKnownCoefficients) {
  const struct {
    int rate_index, level;
    std::array<int, 4> row;
  } cases[] = {
      {7, 1, {-4761, 17442, 7173, 1}}, {7, 6, {-13401, 26082, 7173, 1}},
      {7, 7, {-7924, 14279, 7173, 2}}, {7, 15, {-12383, 15569, 7173, 3}},
      {8, 1, {-5606, 17491, 8780, 1}}, {4, 1, {16859, 5383, -12125, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.row));
    auto row = TrebleBoost::Design(c.rate_index, c.level);
    EXPECT_EQ(row.a1, c.row[0]);
    EXPECT_EQ(row.a0, c.row[1]);
    EXPECT_EQ(row.b1, c.row[2]);
    EXPECT_EQ(row.shift, c.row[3]);
  }
}

TEST(BassStage, HasItsKnownCoefficients) {
  const struct {
    int rate_index, centre_index;
    BandPass band;
  } cases[] = {
      {7, 0, {1805125, -1070089770, 2143765772}},
      {7, 1, {2489466, -1068705240, 2142352342}},
      {7, 2, {3673516, -1066309718, 2139919394}},
      {8, 1, {2287632, -1069113581, 2142775436}},
  };
  // Compared exactly, so that even a change of rounding in the design shows.
  for (const auto& c : cases) {
    BandPass band = BassStage::DesignBand(c.rate_index, c.centre_index);
    EXPECT_EQ(band.a0, c.band.a0);
    EXPECT_EQ(band.b2, c.band.b2);
    EXPECT_EQ(band.b1, c.band.b1);
  }
  EXPECT_EQ(BassStage::MaximumGain(0), 0);
  EXPECT_EQ(BassStage::MaximumGain(1), 32754079);
  EXPECT_EQ(BassStage::MaximumGain(15), 1241088045);
}

}  // namespace
}  // namespace dsp
