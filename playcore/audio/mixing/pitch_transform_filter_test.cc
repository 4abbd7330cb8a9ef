/*
 * Checks the filter in a playing graph, with single samples sent to it by hand, and the shifter on
 * its own. Tones make the pitch measurable as a frequency, while exact lengths show that no frame
 * is lost between Process and Drain. Further cases look for sound left over from an earlier
 * segment or block, and for the right times behind a discontinuity.
 */
#include "playcore/audio/mixing/pitch_transform_filter.h"

#include <gtest/gtest.h>

#include "common/pcm_conversion.h"
#include "playcore/audio/mixing/testing/filtered_wave.h"
#include "playcore/audio/mixing/testing/mix_sounds.h"
#include "playcore/audio/testing/filter_test.h"
#include "playcore/audio/testing/test_tones.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

using test::FilteredWave;
using test::FrequencyOf;
using test::PcmBytes;
using test::PlainWave;
using test::SamplesOf;

// The pitch is set through the queried interface, so that the query is tested as well.
scoped_refptr<PitchTransformFilter> Filter(int pitch) {
  auto filter = zenmo::Make<PitchTransformFilter>();
  zenmo::Query<IPitchConfig>(filter)->SetPitch(pitch);
  return filter;
}

TEST(PitchTransformFilter, ShiftsAToneAndKeepsItsLength) {
  const std::string song = PlainWave(44100, 2, 16, PcmBytes(StereoTone(440, 44100, 441'000, 0.5)));
  // The expected value is 440 times 2 to the power of pitch / 100: 25 gives 523.3 and 5 gives
  // 455.5. 150 and -150 are held at one octave.
  const std::pair<int, double> cases[] = {{100, 880}, {-100, 220}, {25, 523.3}, {5, 455.5},
                                          {0, 440},   {150, 880},  {-150, 220}};
  for (const auto& [pitch, frequency] : cases) {
    SCOPED_TRACE(pitch);
    const std::vector<int16_t> heard = SamplesOf(FilteredWave(song, Filter(pitch)).Pcm());
    ASSERT_EQ(heard.size(), 2 * 441'000u);
    EXPECT_NEAR(FrequencyOf<int16_t>(heard, 44100), frequency, 1);
    // What came out at the end is the tone, too.
    EXPECT_NEAR(FrequencyOf<int16_t>(std::span(heard).last(2 * 2600), 44100), frequency, 1);
  }
}

// ffmpeg writes all but the first of these with an extensible format.
TEST(PitchTransformFilter, TakesEveryWidth) {
  const struct {
    std::string codec;
    int bits;
  } cases[] = {{"u8", 8}, {"s24le", 24}, {"s32le", 32}, {"f32le", 32}};
  for (const auto& [codec, bits] : cases) {
    SCOPED_TRACE(codec);
    // One second of mono at 440 Hz, since 880 * PI * t is 440 full turns a second, with a peak of
    // one half. A pitch of 100 doubles the frequency and should leave the peak about as it was.
    const std::string song = test::ReadFile(
        test::MakeMedia("tone.wav", "-f lavfi -i 'aevalsrc=sin(880*PI*t)/2:d=1' -c pcm_" + codec));
    const std::string pcm = FilteredWave(song, Filter(100)).Pcm();
    std::vector<float> heard(44100);
    ASSERT_EQ(pcm.size(), heard.size() * bits / 8);
    zenmo::ConvertPcmSamples(pcm.data(), 44100, bits, codec[0] == 'f', heard.data(), 32, true);
    EXPECT_NEAR(FrequencyOf<float>(heard, 44100, 1), 880, 2);
    EXPECT_NEAR(*std::ranges::max_element(heard), 0.5, 0.06);
  }
}

TEST(PitchTransformFilter, BeginsEachSegmentEmpty) {
  std::vector<int16_t> song = StereoTone(440, 44100, 44100, 0.5);
  // The resize appends as many zeros: a second of tone, then a second of silence.
  song.resize(2 * song.size());
  auto filter = Filter(30);
  FilteredWave graph(PlainWave(44100, 2, 16, PcmBytes(song)), filter);
  const std::string first = graph.Pcm();
  // From 1 s on only silence may be heard, so any tone kept from the first pass would show. The
  // size is one second of 16-bit stereo.
  EXPECT_TRUE(graph.Pcm(kUnitsPerSecond) == std::string(4 * 44100, 0));
  EXPECT_EQ(graph.Pcm().size(), first.size());
}

class PitchInFilms : public FilterTest {
 protected:
  PitchInFilms() : FilterTest(Filter(30)) {}
};

// So sound and picture stay together behind a gap, and on the film's other track.
TEST_F(PitchInFilms, GoesOnAtTheTimeOfADiscontinuity) {
  ASSERT_EQ(Connect(WaveType(WAVE_FORMAT_PCM, 1, 8000, 16)), S_OK);
  Run();
  const std::vector<int16_t> second(8000, 1);
  Send(second, 0, true);
  // This block is marked and 10 s on, although the first one lasts only a second.
  Send(second, 10 * kUnitsPerSecond, true);
  source_->pin()->DeliverEndOfStream();
  size_t bytes = 0;
  std::vector<REFERENCE_TIME> jumps;
  for (const Piece& piece : pieces()) {
    bytes += piece.data.size();
    if (piece.discontinuity) jumps.push_back(piece.start);
  }
  // Two blocks of 8,000 frames with 2 bytes each.
  EXPECT_EQ(bytes, 4 * 8000u);
  // Only the first piece after each new start is marked.
  ASSERT_EQ(jumps.size(), 2u);
  EXPECT_EQ(jumps[0], 0);
  EXPECT_LT(jumps[1], 10 * kUnitsPerSecond);  // what the filter still held comes first
  // The count starts below zero by the held frames, so the last of all frames ends exactly one
  // second after 10 s.
  EXPECT_EQ(pieces().back().end, 11 * kUnitsPerSecond);
}

// All frames that a shifter gives for a stream of one block.
std::vector<int16_t> Shift(PitchShifter* shifter, std::vector<int16_t> block,
                           const PcmFormat& format) {
  // Fewer frames may come back than went in, so the block is cut to them before the rest is
  // appended.
  const int frames = shifter->Process(block.data(), block.size() / format.channels, format);
  block.resize(frames * format.channels);
  const std::span<const uint8_t> rest = shifter->Drain();
  return SamplesOf(PcmBytes(block) + std::string(rest.begin(), rest.end()));
}

TEST(PitchShifter, LosesNoFrameInAnyFormatAndPassesThoseBeyondItsLimits) {
  const struct {
    int rate, channels;
    bool shifts;
  } cases[] = {{192'000, 2, true}, {8000, 15, true},   {100, 1, true},     {1, 2, true},
               {8000, 16, false},  {8000, 300, false}, {352'800, 2, false}};
  // These are 48,000 samples, which each channel count in the table divides evenly: 15 channels
  // make 3,200 frames, 300 make 160.
  const std::vector<int16_t> tone = StereoTone(440, 44100, 24'000, 0.5);
  for (const auto& c : cases) {
    for (int pitch : {-100, 100}) {
      SCOPED_TRACE(testing::Message() << c.rate << " Hz, " << c.channels << ", " << pitch);
      PitchShifter shifter;
      shifter.SetPitch(pitch);
      const std::vector<int16_t> shifted = Shift(&shifter, tone, {c.rate, 2, c.channels});
      EXPECT_EQ(shifted.size(), tone.size());
      // Beyond the limits the samples have to come back untouched.
      EXPECT_EQ(shifted != tone, c.shifts);
    }
  }
}

TEST(PitchShifter, ForgetsWhatItHeldWhenCleared) {
  const PcmFormat format{44100, 2, 2};
  PitchShifter shifter;
  std::vector<int16_t> tone = StereoTone(440, 44100, 10'000, 0.5);
  // Fewer frames out than in proves that there is something to forget.
  EXPECT_LT(shifter.Process(tone.data(), 10'000, format), 10'000);
  shifter.Clear();
  const std::vector<int16_t> silence(2000);
  // Any tone still inside would make a sample nonzero, and a stale count would change the length.
  EXPECT_EQ(Shift(&shifter, silence, format), silence);
}

}  // namespace
}  // namespace playcore
