/*
 * Tests the cut-off estimate at three depths. Decoded media and generated noise go both to
 * EstimateCutoffFrequency, whose Hz may differ by a tolerance, and to the exported function of the
 * built library, whose verdict must agree. Input that is too short, null or at an impossible rate
 * must be refused. Hand-drawn levels skip the transform and go straight to FindCutoffBin, so that
 * each expected bin follows from the corners by arithmetic.
 */
#include "discverify/cutoff_frequency.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <future>
#include <random>
#include <vector>

#include "common/real_fft.h"
#include "discverify/edge_search.h"
#include "discverify/include/discverify.h"
#include "platform/base/native_library.h"
#include "tests/support/media.h"

namespace discverify {
namespace {

using Samples = std::vector<float>;

// By the built library.
bool Verdict(const float* samples, int count, int rate) {
  // Loaded by the first call and kept for later ones. C++ initialises a static local once, even
  // when several threads arrive together as they do below.
  static const base::ScopedNativeLibrary library(base::OwnModuleFolder().Append(L"discverify.so"));
  return library.Get<decltype(Discverify)>("Discverify")(samples, count, rate);
}

// Of the first four seconds of the left channel.
Samples Decode(const std::string& path) {
  const std::string bytes = test::ReadFile(
      test::MakeMedia("left.raw", "-i " + path + " -t 4 -af 'pan=mono|c0=c0' -f f32le"));
  Samples samples(bytes.size() / sizeof(float));
  std::ranges::copy(bytes, reinterpret_cast<char*>(samples.data()));
  return samples;
}

// Some seconds of white noise, times `gain` above a frequency.
Samples ShelvedNoise(int rate, int hertz, float gain) {
  // 524,288 samples last 11.9 seconds at 44,100 Hz and 5.5 at 96,000, both above the required
  // three.
  constexpr int kSize = 1 << 19;
  zenmo::Spectrum spectrum(kSize);
  std::mt19937 random;
  std::normal_distribution<float> normal;
  for (int bin = 1; bin < kSize / 2; ++bin) {
    // The leading 1.0 makes the product a double: 262,143 * 96,000 wouldn't fit in an int.
    const float factor = 1.0 * bin * rate / kSize < hertz ? 1 : gain;
    spectrum.real[bin] = normal(random) * factor;
    spectrum.imaginary[bin] = normal(random) * factor;
  }
  Samples samples(kSize);
  zenmo::RealFft(kSize).Inverse(spectrum, samples.data());
  const float peak = std::ranges::max(samples);
  for (float& sample : samples) sample *= 0.5f / peak;
  return samples;
}

TEST(Discverify, TellsFullBandwidthFromACutOff) {
  const std::string wave =
      test::MakeMedia("n.wav", "-f lavfi -i anoisesrc=d=30:r=44100:a=0.5:seed=1 -ac 2");
  const auto mp3 = [&](const std::string& cutoff) {
    return Decode(test::MakeMedia("n.mp3", "-i " + wave + " -t 5 -b:a 256k -cutoff " + cutoff));
  };
  // 21834 is the full-bandwidth bin in Hz: 507 * 44,100 / 1,024 = 21,834.7, less its fraction. At
  // 96,000 Hz a bin is 93.75 Hz wide and the slope looks six bins ahead, so a fall at 1,700 Hz
  // already shows at 1,500, where FindEdge begins.
  const struct {
    const char* what;
    Samples samples;
    int rate, hertz, tolerance;
  } cases[] = {
      {"the WAVE file", Decode(wave), 44100, 21834, 0},
      {"an MP3 up to 19 kHz", mp3("19000"), 44100, 18780, 100},
      {"an MP3 up to 16 kHz", mp3("16000"), 44100, 16020, 100},
      {"a sharp cut above 20 kHz", ShelvedNoise(44100, 20500, 0), 44100, 20460, 100},
      {"a fall in the first bins", ShelvedNoise(96000, 1700, 0.001), 96000, 1500, 200},
      {"silence", Samples(4 * 44100), 44100, 0, 0},
      {"no numbers", Samples(4 * 44100, NAN), 44100, 0, 0},
  };
  // All at once.
  std::vector<std::future<bool>> verdicts;
  // The threads read the samples in place, so `cases` must outlive them. It does: `verdicts` is
  // destroyed first, and its futures wait for their threads.
  for (const auto& c : cases) {
    verdicts.push_back(
        std::async(std::launch::async, Verdict, c.samples.data(), c.samples.size(), c.rate));
  }
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_NEAR(EstimateCutoffFrequency(c.samples.data(), c.samples.size(), c.rate), c.hertz,
                c.tolerance);
    EXPECT_EQ(verdicts[&c - cases].get(), c.hertz >= 20000);
  }
}

TEST(Discverify, RefusesTooLittleSoundAndRatesOutOfReach) {
  const Samples noise = ShelvedNoise(44100, 44100, 1);
  EXPECT_TRUE(Verdict(noise.data(), 3 * 44100, 44100));
  EXPECT_FALSE(Verdict(noise.data(), 2.9 * 44100, 44100));
  EXPECT_FALSE(Verdict(nullptr, 3 * 44100, 44100));
  for (int rate : {0, -1}) EXPECT_FALSE(Verdict(noise.data(), noise.size(), rate));
  // At 200 Hz, 600 samples are the full three seconds, so only the minimum of 1,024 samples can
  // refuse them.
  EXPECT_EQ(EstimateCutoffFrequency(&noise.back() - 599, 600, 200), 0);
  // One whole frame is enough. Full bandwidth is then 507 * 200 / 1,024 = 99 Hz.
  EXPECT_EQ(EstimateCutoffFrequency(&noise.back() - 1023, 1024, 200), 99);

  Samples long_noise;
  // Nine copies make 4,718,592 samples, more than the 4,608,003 that three seconds take at the
  // rate just out of reach. Thus only the rate can cause that refusal.
  for (int i = 0; i < 9; ++i) long_noise.insert(long_noise.end(), noise.begin(), noise.end());
  EXPECT_TRUE(Verdict(long_noise.data(), long_noise.size(), kHighestRate));
  EXPECT_FALSE(Verdict(long_noise.data(), long_noise.size(), kHighestRate + 1));
}

// Levels that run straight from corner to corner, and stay at the last.
MeanSpectrum Shape(const std::vector<std::pair<int, double>>& corners) {
  // The last level fills all bins first, then each segment overwrites its own, without its end
  // corner. From {300, 0} to {306, -40} the slope peaks at bin 300, which sees the whole drop of
  // 40 six bins on; bin 299 sees only 33.3.
  BinValues levels;
  levels.fill(corners.back().second);
  for (size_t i = 1; i < corners.size(); ++i) {
    const auto [from, high] = corners[i - 1];
    const auto [to, low] = corners[i];
    for (int bin = from; bin < to; ++bin)
      levels[bin] = high + (low - high) * (bin - from) / (to - from);
  }
  return MeanSpectrum(levels);
}

// At 44,100 Hz, where 1,000 Hz are 23 bins.
TEST(FindCutoffBin, JudgesEachShapeOfSpectrum) {
  constexpr int kNone = kFullBandwidthBin;
  // The gentle fall loses 0.5 a bin, too little for a lone drop. Bin 297, at -148.5, is the first
  // below the floor of -150 plus 2, and a level under -140 moves the answer 15 bins down. The late
  // one reaches -128.25 at bin 393, which moves it by 10.
  const struct {
    const char* what;
    std::vector<std::pair<int, double>> corners;
    int bin;
  } cases[] = {
      {"an edge", {{0, 0}, {300, 0}, {306, -40}}, 300},
      {"too small a drop", {{0, 0}, {300, 0}, {306, -10}}, kNone},
      {"an edge below 1,500 Hz", {{0, 0}, {20, 0}, {26, -40}}, kNone},
      {"the steeper of two near ones", {{0, 0}, {300, 0}, {306, -20}, {315, -20}, {321, -60}}, 315},
      {"a tone", {{0, 0}, {294, 0}, {300, 40}, {306, 0}}, kNone},
      {"a tone before silence", {{0, 0}, {294, 0}, {300, 80}, {306, -30}, {324, -131}}, 300},
      {"a notch that ends high", {{0, 0}, {300, 0}, {306, -20}, {312, -20}, {318, 20}}, kNone},
      {"rough below, smooth above", {{0, 0}, {240, 0}, {276, 36}, {300, 36}, {306, 16}}, 300},
      {"the same with a small drop", {{0, 0}, {240, 0}, {276, 36}, {300, 36}, {306, 22}}, kNone},
      {"rough on both sides",
       {{0, 0}, {240, 0}, {276, 36}, {300, 36}, {306, 16}, {330, 16}, {366, -20}},
       kNone},
      {"another large drop below", {{0, 0}, {20, 0}, {26, -30}, {75, -30}, {81, -70}}, kNone},
      {"a small drop to a low floor", {{0, -100}, {300, -100}, {306, -108}}, 300},
      {"a gentle fall to the lowest floor", {{0, 0}, {300, -150}}, 297 - 15},
      {"a late one to a low floor", {{0, -30}, {400, -130}}, 393 - 10},
      {"an early one to a low floor", {{0, -55}, {300, -130}}, kNone},
      {"hardly anything", {{0, -100}, {8, -100}, {9, -125}}, 0},
  };
  for (const auto& c : cases) EXPECT_EQ(FindCutoffBin(Shape(c.corners), 44100), c.bin) << c.what;
}

}  // namespace
}  // namespace discverify
