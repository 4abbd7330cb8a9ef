// Formats, samples and spectra of files, through the built player core.
#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "playcore/include/audio_information_extracter.h"
#include "playcore/include/replay_gain_calc.h"
#include "tests/playcore/tools/tool_sounds.h"

namespace {

using namespace test;

// An empty path is expected to fail, and gives an extracter without a file.
scoped_refptr<IAudioInformationExtracter> Open(const std::string& path) {
  scoped_refptr<IAudioInformationExtracter> extracter;
  PlayCore().Get<decltype(CreateAudioInformationExtracter)>(7)(extracter.Receive());
  EXPECT_EQ(extracter->Open(base::UTF8ToWide(path).c_str()), !path.empty());
  return extracter;
}

// Expects its calls on the thread that made it. The spectrum that reaches wanted is still kept,
// but answered with a refusal. Setting the size to 1 must not show in the next spectrum.
struct Spectra : zenmo::Implements<IAudioSpectrumReceiver> {
  bool OnSpectrum(IAudioSpectrum* spectrum) override {
    EXPECT_EQ(std::this_thread::get_id(), thread);
    all.emplace_back(spectrum->GetData(), spectrum->GetData() + spectrum->GetSize());
    spectrum->SetSize(1);  // a host may
    return all.size() < wanted;
  }
  const std::thread::id thread = std::this_thread::get_id();
  size_t wanted = SIZE_MAX;
  std::vector<std::vector<int>> all;
};

std::vector<std::vector<int>> SpectraOf(IAudioInformationExtracter* extracter, int channel,
                                        int size, size_t wanted = SIZE_MAX) {
  auto spectra = zenmo::Make<Spectra>();
  spectra->wanted = wanted;
  IAudioSpectrumReceiver* receiver = spectra.get();
  EXPECT_TRUE(extracter->ExtractSpectrum(&channel, 1, size, &receiver));
  return spectra->all;
}

struct Blocks : zenmo::Implements<IAudioSampleReceiver> {
  explicit Blocks(int wish) : wish(wish) {}
  int GetRequiredFrames(int) override { return wish; }
  bool Receive(IAudioSample* block) override {
    EXPECT_EQ(block->GetBitsPerSample(), 16);
    EXPECT_EQ(block->GetChannels(), 1);
    rate = block->GetSampleRate();
    sizes.push_back(block->GetFrameCount());
    const auto* data = static_cast<const int16_t*>(block->GetData());
    // With one channel, the number of frames is also that of samples.
    samples.insert(samples.end(), data, data + sizes.back());
    return true;
  }
  const int wish;
  int rate = 0;
  std::vector<int> sizes;
  std::vector<int16_t> samples;
};

TEST(InformationExtracter, TellsTheFormatAndTheSpectraOfEveryWidth) {
  // The tolerance counts 16-bit steps: one step of 8-bit sound is 256 of them.
  const struct {
    const char* name;
    const char* options;
    int bits;
    int tolerance;
  } cases[] = {
      {"tone.wav", "", 16, 0},
      {"tone.flac", "", 16, 0},
      {"tone24.wav", "-c:a pcm_s24le", 24, 1},
      {"tone32.wav", "-c:a pcm_s32le", 32, 1},
      {"float.wav", "-c:a pcm_f32le", 32, 1},
      {"tone8.wav", "-c:a pcm_u8", 8, 256},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto extracter = Open(ToneFile(c.name, c.options));
    int bits = 0, channels = 0, rate = 0, bit_rate = 0;
    int64_t frames = 0;
    extracter->GetInfo(&bits, &channels, &rate, &frames, &bit_rate);
    EXPECT_EQ(std::tuple(bits, channels, rate, frames), std::tuple(c.bits, 2, kRate, 441'000));
    EXPECT_GT(bit_rate, 0);

    const auto spectra = SpectraOf(extracter.get(), 0, 1024);
    // The counts in these tests fit blocks of ten spectra, with an incomplete last block left out:
    // 441,000 / 10,240 gives 43 blocks, so 430 spectra. From second 5 on, 220,500 frames give 21
    // blocks and 210 spectra, though 215 would fit singly.
    ASSERT_EQ(spectra.size(), 430u);
    int worst = 0;
    for (const auto& spectrum : spectra) {
      ASSERT_EQ(spectrum.size(), 513u);
      for (int bin = 0; bin < 513; ++bin) {
        // Bin 64 stands for 64 * 44100 / 1024 = 2756.25 Hz. The tone falls right on it, so the
        // other 512 bins must be empty.
        worst = std::max(worst, std::abs(spectrum[bin] - (bin == 64 ? 8000 : 0)));
      }
    }
    EXPECT_LE(worst, c.tolerance);
    EXPECT_TRUE(extracter->Seek(5.0));
    EXPECT_EQ(SpectraOf(extracter.get(), 0, 1024).size(), 210u);
  }
}

TEST(InformationExtracter, GivesEachChannelsSpectraToItsOwnReceiver) {
  const auto extracter = Open(ToneFile("left.wav", "-af 'pan=stereo|c0=c0|c1=0.5*c1'"));
  // A stereo file has no channels -1 and 2: they get nothing, but don't fail the call. Right is
  // asked for before left, so receivers matched by position would show.
  const int channels[] = {1, -1, 0, 2};
  const auto right = zenmo::Make<Spectra>(), left = zenmo::Make<Spectra>(),
             none = zenmo::Make<Spectra>();
  IAudioSpectrumReceiver* receivers[] = {right.get(), none.get(), left.get(), none.get()};
  ASSERT_TRUE(extracter->ExtractSpectrum(channels, 4, 480, receivers));  // no power of two
  ASSERT_EQ(left->all.size(), 910u);
  ASSERT_EQ(right->all.size(), 910u);
  // The same tone as bin 64 of 1024, since 30 * 44100 / 480 is 2756.25 Hz too.
  EXPECT_EQ(left->all.back()[30], 8000);
  EXPECT_EQ(right->all.back()[30], 4000);
  EXPECT_TRUE(none->all.empty());
}

TEST(InformationExtracter, StopsAtARefusalAndGoesOnBehindThatBlock) {
  const auto extracter = Open(ToneFile("tone.wav"));
  EXPECT_EQ(SpectraOf(extracter.get(), 0, 1024, 1).size(), 1u);
  // The refusal came at the first spectrum of a block, and the other nine are passed over with it:
  // 430 - 10.
  EXPECT_EQ(SpectraOf(extracter.get(), 0, 1024).size(), 420u);

  testing::internal::CaptureStderr();
  for (int size : {1023, 0, -4}) {
    // At the end of the file even a good size would give nothing, so each try starts at the front.
    extracter->Seek(0);
    EXPECT_TRUE(SpectraOf(extracter.get(), 0, size).empty()) << size;
  }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST(InformationExtracter, MixesDownAndKeepsEveryNthFrame) {
  const std::vector<int16_t> noise = Noise(2 * 441'000);
  const auto extracter = Open(StereoFile("noise.wav", noise));
  // 44100 / 8000 is about 5.5, which becomes 6: 441,000 / 6 are 73,500 frames. A factor of 4
  // leaves 110,250, of which the last 250, fewer than the wished 1000, aren't expected.
  const struct {
    int rate, factor;
    std::vector<int> sizes;
  } cases[] = {
      {11025, 4, std::vector(11, 10'000)},
      {8000, 6, {10'000, 10'000, 10'000, 10'000, 10'000, 10'000, 10'000, 3'500}},
  };
  for (const auto& c : cases) {
    extracter->Seek(0);
    const auto blocks = zenmo::Make<Blocks>(1000);
    ASSERT_TRUE(extracter->ExtractSamples(16, 1, c.rate, true, blocks.get()));
    // The rate told is the one asked for, even where keeping every 6th frame really makes 7350 Hz.
    EXPECT_EQ(blocks->rate, c.rate);
    EXPECT_EQ(blocks->sizes, c.sizes);
    for (size_t i = 0; i < blocks->samples.size(); ++i) {
      // The samples are interleaved: for i = 3 and a factor of 4, index 24 is the left sample of
      // frame 12. The frames between are skipped, not averaged.
      const size_t at = 2 * i * c.factor;
      ASSERT_EQ(blocks->samples[i], (noise[at] + noise[at + 1]) / 2) << i;
    }
  }
}

TEST(InformationExtracter, GivesOneChannelAsItIs) {
  const std::vector<int16_t> noise = Noise(2 * 25'000);
  const auto extracter = Open(StereoFile("noise.flac", noise));
  // A wish of 1000 gives blocks of ten times as much and a shorter last one; a wish of 0 gives the
  // whole song in one block.
  for (const auto& [wish, sizes] :
       {std::pair(1000, std::vector{10'000, 10'000, 5'000}), std::pair(0, std::vector{25'000})}) {
    extracter->Seek(0);
    const auto blocks = zenmo::Make<Blocks>(wish);
    IAudioSampleReceiver* receiver = blocks.get();
    const int right = 1;
    ASSERT_TRUE(extracter->ExtractChannels(&right, 1, 0, &receiver));
    ASSERT_EQ(blocks->sizes, sizes);
    for (int i = 0; i < 25'000; ++i) ASSERT_EQ(blocks->samples[i], noise[2 * i + 1]) << i;
  }
}

TEST(InformationExtracter, RefusesWhatItCannotDeliver) {
  const auto extracter = Open(ToneFile("tone.wav"));
  // Some of these would wrap in 32 bits: 97,392 frames at 1 Hz take 97,392 * 44,100 =
  // 4,294,987,200 frames of the file, which is 2^32 + 19,904 and would pass for a small number.
  const struct {
    int bits, channels, rate, wish;
  } cases[] = {{8, 1, 11025, 1},   {16, 2, 11025, 1},         {16, 1, 0, 1},
               {16, 1, 48000, 1},  {16, 1, 11025, -1},        {16, 1, 11025, 1 << 30},
               {16, 1, 1, 97'392}, {16, 1, kRate, INT32_MAX}, {16, 1, kRate, 60'000'000}};
  for (const auto& c : cases) {
    const auto blocks = zenmo::Make<Blocks>(c.wish);
    EXPECT_FALSE(extracter->ExtractSamples(c.bits, c.channels, c.rate, true, blocks.get()))
        << c.rate << " " << c.wish;
    EXPECT_TRUE(blocks->sizes.empty());
  }
  const int channels[] = {0, 1};
  const auto greedy = zenmo::Make<Blocks>(INT32_MIN), modest = zenmo::Make<Blocks>(1);
  IAudioSampleReceiver* receivers[] = {greedy.get(), modest.get(), modest.get()};
  EXPECT_FALSE(extracter->ExtractChannels(channels, 1, 0, receivers));
  // Two channels for the same receiver are refused, although its wish of 1 is modest.
  EXPECT_FALSE(extracter->ExtractChannels(channels, 2, 0, receivers + 1));
  const auto spectra = zenmo::Make<Spectra>();
  IAudioSpectrumReceiver* one_is_null[] = {spectra.get(), nullptr};
  EXPECT_FALSE(extracter->ExtractSpectrum(channels, 2, 1024, one_is_null));
  // With a count of 1 the null lies outside the list, so here the size is what must be refused.
  EXPECT_FALSE(extracter->ExtractSpectrum(channels, 1, 1 << 30, one_is_null));
  for (double seconds : {double{NAN}, double{INFINITY}, 1e12, -1e12}) {
    EXPECT_FALSE(extracter->Seek(seconds)) << seconds;
  }
  // Nothing of that has moved it, and neither does a file that isn't there.
  EXPECT_FALSE(extracter->Open(L"/no/such/file.wav"));
  // The full 430 show that the file is still open and still at its front.
  EXPECT_EQ(SpectraOf(extracter.get(), 0, 1024).size(), 430u);
}

TEST(InformationExtracter, KnowsNothingWithoutAFileAndNoLengthWithoutADuration) {
  const auto extracter = Open("");
  // The -1 shows what GetInfo leaves alone: without a file both values stay, and with an unknown
  // duration the frames become 0. Null is passed for what isn't wanted.
  int bits = -1;
  int64_t frames = -1;
  extracter->GetInfo(&bits, nullptr, nullptr, &frames, nullptr);
  EXPECT_EQ(bits, -1);
  EXPECT_EQ(frames, -1);
  EXPECT_FALSE(extracter->Seek(0));
  EXPECT_FALSE(extracter->ExtractSamples(16, 1, 8000, true, zenmo::Make<Blocks>(1).get()));

  Open(ToneOfUnknownDuration())->GetInfo(nullptr, nullptr, nullptr, &frames, nullptr);
  EXPECT_EQ(frames, 0);
}

TEST(ReplayGainCalc, MeasuresNothing) {
  auto* create = PlayCore().Get<decltype(CreateReplayGainCalc)>(1);
  EXPECT_EQ(create(nullptr), E_POINTER);
  scoped_refptr<IReplayGainCalc> calc;
  ASSERT_EQ(create(calc.Receive()), S_OK);
  calc->Init(L"song.mp3", 89);
  calc->Start();
  calc->Stop();
  EXPECT_EQ(calc->GetGain(), 0.0);
}

}  // namespace
