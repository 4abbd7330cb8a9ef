/*
 * Sends 16-bit tones through mono resamplers and checks what comes out. The main test converts one
 * tone twice, with room for all output and then with too little, and the two results must be equal
 * to the sample. The other test goes through the states in which Process has to return false.
 */
#include "playcore/common/samples/stream_resampler.h"

#include <gtest/gtest.h>

#include <cmath>

namespace playcore {
namespace {

using Samples = std::vector<int16_t>;

Samples Tone(int frames) {
  Samples tone;
  for (int i = 0; i < frames; ++i) tone.push_back(static_cast<int16_t>(9000 * std::sin(i / 9.0)));
  return tone;
}

Samples Resample(StreamResampler* resampler, const Samples& input, int capacity) {
  Samples output(capacity);
  int frames = 0;
  EXPECT_TRUE(
      resampler->ProcessInt16(input.data(), input.size(), output.data(), capacity, &frames));
  output.resize(frames);
  return output;
}

// The input is longer than what the converter can buffer by itself.
TEST(StreamResampler, KeepsInputThatHadNoRoomUntilAReset) {
  const Samples tone = Tone(200'000);
  StreamResampler resampler(1);
  ASSERT_TRUE(resampler.SetRates(24000, 48000));
  const Samples whole = Resample(&resampler, tone, resampler.OutputCapacity(tone.size()));
  // 200,000 frames at twice the rate would be 400,000. The 50 or so that stay in the filter cost
  // about 100 of them.
  EXPECT_NEAR(whole.size(), 399'900, 100);

  resampler.Reset();
  Samples parts = Resample(&resampler, tone, 1000);
  ASSERT_TRUE(resampler.SetRates(24000, 48000));  // the same rates are no reset
  // Nothing new goes in, so OutputCapacity(0) has to count the input that still waits; with too
  // little room `rest` would be cut short.
  const Samples rest = Resample(&resampler, {}, resampler.OutputCapacity(0));
  parts.insert(parts.end(), rest.begin(), rest.end());
  EXPECT_EQ(parts, whole);

  Resample(&resampler, tone, 1000);
  resampler.Reset();
  // Silence has to come out as pure zeros. Any of the waiting tone that outlived the reset would
  // show here.
  EXPECT_EQ(Resample(&resampler, Samples(1000), 1000), Samples(1000));
}

TEST(StreamResampler, RefusesWhatItCannotConvert) {
  float in[4] = {}, out[4];
  StreamResampler resampler(1);
  EXPECT_FALSE(resampler.Process(in, 4, out, 4, nullptr));
  EXPECT_FALSE(resampler.SetRates(0, 48000));
  EXPECT_TRUE(resampler.SetRates(1, 48000));
  // 48000 to 1 is far beyond the limit of 256, though SetRates accepts it.
  EXPECT_EQ(resampler.OutputCapacity(4), 0);
  EXPECT_FALSE(resampler.Process(in, 4, out, 4, nullptr));

  StreamResampler no_channels(0);
  no_channels.SetRates(44100, 48000);
  EXPECT_FALSE(no_channels.Process(in, 4, out, 4, nullptr));
}

}  // namespace
}  // namespace playcore
