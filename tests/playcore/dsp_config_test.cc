// Equaliser, volume, effects and spectrum as a host sees and hears them.
#include "playcore/include/dsp_config.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <filesystem>
#include <thread>

#include "platform/graph/media_time.h"
#include "playcore/audio/testing/test_tones.h"
#include "tests/playcore/player_host.h"
#include "tests/support/media.h"

namespace {

using namespace test;
using playcore::StereoTone;
using playcore::ToneLevel;

// Plays small generated waves through a player and judges the sound settings by what comes out. A
// test writes a file, changes a setting, plays to the end event and reads the recorded frames back
// as samples. The spectrum test also counts callbacks while the recording grows, so it can compare
// the moment a picture changes with the moment the sound does. Sizes and offsets rest on 16-bit
// stereo at this rate.
constexpr int kRate = 44100;

std::string WriteWave(const std::string& name, const std::vector<int16_t>& stereo) {
  const std::string raw =
      WriteFile(name + ".raw", {reinterpret_cast<const char*>(stereo.data()), stereo.size() * 2});
  return MakeMedia(name, "-f s16le -ar 44100 -ac 2 -i " + raw + " -c:a copy");
}

std::vector<int16_t> Samples(const std::vector<uint32_t>& frames) {
  const auto* first = reinterpret_cast<const int16_t*>(frames.data());
  return {first, first + 2 * frames.size()};
}

// What a listener hears of a file.
std::vector<int16_t> Play(ICorePlayer2* player, Sink* sink, const std::string& path) {
  Ear ear;
  player->OpenStream(OpenFile(path).get(), nullptr, nullptr);
  player->Play();
  EXPECT_TRUE(sink->WaitFor("ended 0"));
  return Samples(ear.Heard());
}

TEST(DSPConfig, EqualizerRaisesABand) {
  Sink sink;
  auto player = CreatePlayer(&sink);
  auto dsp = zenmo::Query<IDSPConfig2>(player);
  ASSERT_TRUE(dsp);
  EXPECT_EQ(dsp->GetPreamp(), 0);
  EXPECT_EQ(dsp->Reserved6(), -1);
  // An amplitude of 0.1 is -20 dB, the level the expectations start from. Two such tones peak at
  // 0.2 at most, which leaves room for a boost of 12 dB, a factor of 4, without clipping.
  std::vector<int16_t> tones = StereoTone(1000, kRate, kRate, 0.1);
  const std::vector<int16_t> low = StereoTone(500, kRate, kRate, 0.1);
  for (size_t i = 0; i < tones.size(); ++i) tones[i] += low[i];
  const std::string path = WriteWave("tones.wav", tones);

  dsp->EnableEqualizer(1);
  dsp->SetEqualizerBand(17, 12);
  const std::vector<int16_t> heard = Play(player.get(), &sink, path);
  EXPECT_NEAR(ToneLevel(heard, 1000, kRate, kRate / 2), -20 + 9.3, 0.1);
  EXPECT_NEAR(ToneLevel(heard, 500, kRate, kRate / 2), -20 + 0.9, 0.1);
  dsp->EnableEqualizer(0);
  EXPECT_NEAR(ToneLevel(Play(player.get(), &sink, path), 1000, kRate, kRate / 2), -20, 0.1);
}

TEST(DSPConfig, VolumesAbove100Amplify) {
  Sink sink;
  auto player = CreatePlayer(&sink);
  // 1.5 s of stereo, 132,300 samples: the first 88,200 at 5000 and the last 44,100 at 10,000.
  std::vector<int16_t> steps(2 * 3 * kRate / 2, 5000);
  std::fill(steps.begin() + steps.size() * 2 / 3, steps.end(), 10000);
  const std::string path = WriteWave("steps.wav", steps);
  player->SetVolume(200);
  const std::vector<int16_t> heard = Play(player.get(), &sink, path);
  ASSERT_GT(heard.size(), steps.size() - 4);
  // 20811 is 4.162 times 5000. The same gain would bring 10,000 to about 41,600, so the louder
  // step has to stop at 32767 instead of wrapping round.
  EXPECT_EQ(heard[steps.size() * 2 / 3 - 2], 20811);
  EXPECT_EQ(heard[steps.size() - 2], 32767);
}

struct Silencer : zenmo::Implements<IExternalDSPSet> {
  bool Flush() override { return true; }
  bool Process(void*, int input_size, void* output, int* output_size, int, int, int, int) override {
    std::fill_n(static_cast<char*>(output), input_size, 0);
    *output_size = input_size;
    return true;
  }
};

TEST(DSPConfig, EverythingPassesTheHostsEffects) {
  Sink sink;
  auto player = CreatePlayer(&sink);
  auto dsp = zenmo::Query<IDSPConfig2>(player);
  const std::string path = WriteWave("short.wav", StereoTone(1000, kRate, kRate / 2, 0.5));
  // The tone peaks at half of full scale, so sound that went round the set would leave samples
  // other than 0. The temporary reference ends with this statement, and playback relies on the one
  // the player keeps.
  dsp->SetExternalDSPSet(zenmo::Make<Silencer>().get());
  const std::vector<int16_t> heard = Play(player.get(), &sink, path);
  EXPECT_EQ(std::count(heard.begin(), heard.end(), 0), static_cast<int64_t>(heard.size()));
  dsp->SetExternalDSPSet(nullptr);
}

int64_t HeardFrames() {
  // 44 bytes of header, then 4 bytes a frame: a file of 176,444 bytes holds 44,100 frames, one
  // second.
  return static_cast<int64_t>(std::filesystem::file_size(HeardFile()) - 44) / 4;
}

// Notes where the peak lies, and how much has been heard when it moves.
class SpectrumSink : public Sink {
 public:
  void OnSpectrum(intptr_t, const float** bands, int channels, int bins) override {
    EXPECT_EQ(channels, 2);
    EXPECT_EQ(bins, 1024);
    ++frames;
    const int now = std::max_element(bands[1], bands[1] + bins) - bands[1];
    // The exchange stores the new peak and gives back the old one, so heard_at_change is taken
    // only when the peak arrives at bin 139, not while it stays there.
    if (peak.exchange(now) == now) return;
    // With 1024 bins up to 22,050 Hz a bin is 21.53 Hz wide: 3000 Hz falls into bin 139 and 1000
    // Hz into bin 46.
    if (now == 139) heard_at_change = HeardFrames();
  }
  std::atomic<int> frames{0};
  std::atomic<int> peak{0};
  std::atomic<int64_t> heard_at_change{0};
};

TEST(DSPConfig, SpectrumShowsWhatIsHeard) {
  // The second tone is the louder one, which tells them apart in what was heard.
  std::vector<int16_t> tones = StereoTone(1000, kRate, 3 * kRate, 0.1);
  const std::vector<int16_t> second = StereoTone(3000, kRate, 2 * kRate, 0.5);
  tones.insert(tones.end(), second.begin(), second.end());
  const std::string path = WriteWave("two-tones.wav", tones);

  SpectrumSink sink;
  auto player = CreatePlayer(&sink);
  zenmo::Query<IDSPConfig2>(player)->SetSpectrumEnabled(1);
  player->OpenStream(OpenFile(path).get(), nullptr, nullptr);
  player->Play();
  const auto wait_for_position = [&](int64_t position) {
    while (sink.positions().empty() || sink.positions().back() < position) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  };
  wait_for_position(kUnitsPerSecond / 2);
  const int frames_before = sink.frames;
  wait_for_position(3 * kUnitsPerSecond / 2);
  // One second of sound passes between the two counts. 44,100 frames in steps of 2048 make 21.5
  // spectra, and the margin covers positions that arrive a little late.
  EXPECT_NEAR(sink.frames - frames_before, 21.5, 2.5);
  EXPECT_EQ(sink.peak, 46);

  player->Pause();
  ASSERT_TRUE(sink.WaitFor("paused 0"));
  for (int64_t heard = 0; heard != HeardFrames();) {  // the sound may fade out
    heard = HeardFrames();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }
  const int frames_at_pause = sink.frames;
  std::this_thread::sleep_for(std::chrono::milliseconds(200));
  EXPECT_EQ(sink.frames, frames_at_pause);

  // The change at 3 s is heard twice: straight on, and after a seek back.
  player->Play();
  for (int i = 0; i < 2; ++i) {
    const int64_t before = HeardFrames();
    wait_for_position(3 * kUnitsPerSecond + kUnitsPerSecond / 2);
    const std::vector<int16_t> heard = Samples(ReadFrames(HeardFile()));
    const auto is_loud = [](int x) { return x > 8000; };
    auto quiet = heard.begin() + 2 * before;
    while (std::any_of(quiet, quiet + 1000, is_loud)) quiet += 1000;  // the end of the last round
    const auto change = std::find_if(quiet, heard.end(), is_loud);
    const int64_t heard_first = (change - heard.begin()) / 2;
    EXPECT_NEAR((sink.heard_at_change - heard_first) / double{kRate}, 0, 0.1);
    player->Seek(2 * kUnitsPerSecond);
    // Until the position has dropped, the last one told is still past 3.5 s, and the next round's
    // wait would end at once.
    while (sink.positions().back() > 3 * kUnitsPerSecond) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  }
}

}  // namespace
