// VST 2 effects as Debian has them.
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <functional>
#include <regex>

#include "platform/shared/testing/x_server.h"
#include "tests/dsp/effect_host.h"

namespace {

// ZynAddSubFX is an instrument.
constexpr char kAll[] = "Za.*|Zyn(?!Add).*|.*-ms.so";

class RealEffects : public testing::Test {
 protected:
  // With each of them whose file name matches, loaded and switched on.
  static void ForEach(const std::string& names,
                      const std::function<void(scoped_refptr<DSPPlugin>)>& use) {
#ifdef ZENMO_SANITIZED
    GTEST_SKIP() << "the sanitizers would report the effects' own faults";
#endif
    int effects = 0;
    std::error_code missing;
    const std::filesystem::recursive_directory_iterator files("/usr/lib/vst", missing);
    for (const auto& file : files) {
      if (!std::regex_match(file.path().filename().string(), std::regex(names))) continue;
      SCOPED_TRACE(file.path());
      scoped_refptr<DSPPlugin> plugin;
      ASSERT_TRUE(DSPPlugin::CreatePlugin(file.path().wstring().c_str(), true, plugin.Receive()));
      plugin->Enable(true);
      use(std::move(plugin));
      ++effects;
    }
    if (effects == 0) GTEST_SKIP() << "no effects are installed";
  }
};

// Blocks as the player makes them of a FLAC song.
std::vector<int16_t> PlaySong(IExternalDSPSet* effects, const std::vector<int16_t>& song) {
  constexpr int kFrames[] = {1470, 1470, 1470, 198};
  std::vector<int16_t> heard;
  auto from = song.begin();
  for (int i = 0; from != song.end(); ++i) {
    const auto to = from + std::min<ptrdiff_t>(2 * kFrames[i % 4], song.end() - from);
    const std::vector<int16_t> output = Play(effects, std::vector<int16_t>(from, to));
    heard.insert(heard.end(), output.begin(), output.end());
    from = to;
  }
  return heard;
}

int Loudest(const std::vector<int16_t>& samples) {
  int loudest = 0;
  for (int sample : samples) loudest = std::max(loudest, std::abs(sample));
  return loudest;
}

std::vector<int16_t> Silence(double seconds) {
  return std::vector<int16_t>(2 * static_cast<int>(seconds * 44100));
}

// Noise and crackle jump; a soft tone doesn't, whatever an effect makes of it.
TEST_F(RealEffects, PlayASoftToneWithoutCrackle) {
  std::vector<int16_t> song = Silence(1.2);
  for (int i = 0; i < 2 * 44100; ++i) {
    song[i] = std::lround(8000 * std::sin(M_PI * (i / 2) / 44100) * std::sin(0.0627 * (i / 2)));
  }
  ForEach(kAll, [&](scoped_refptr<DSPPlugin> plugin) {
    DSPManager manager;
    manager.AddPlugin(plugin.get(), 0);
    const std::vector<int16_t> heard = PlaySong(manager.InitDspManager(), song);
    EXPECT_EQ(heard.size(), song.size() - 2 * 1470);  // these wait
    EXPECT_GT(Loudest(heard), 2000);
    int jump = 0;
    for (size_t i = 6; i < heard.size(); ++i) {
      const int bend = heard[i] - 3 * heard[i - 2] + 3 * heard[i - 4] - heard[i - 6];
      jump = std::max(jump, std::abs(bend));
    }
    EXPECT_LT(jump, 100);
  });
}

TEST_F(RealEffects, BringNoOldSoundBack) {
  const std::vector<int16_t> second = Silence(1);
  ForEach(kAll, [&](scoped_refptr<DSPPlugin> plugin) {
    DSPManager manager;
    manager.AddPlugin(plugin.get(), 0);
    IExternalDSPSet* const effects = manager.InitDspManager();
    const int own_noise = Loudest(PlaySong(effects, second));
    PlaySong(effects, Ramp(second.size()));
    effects->Flush();
    EXPECT_LE(Loudest(PlaySong(effects, second)), own_noise + 10) << "after a seek";

    PlaySong(effects, Ramp(second.size()));
    plugin->Enable(false);
    PlaySong(effects, second);  // what waited is heard before it
    plugin->Enable(true);
    EXPECT_LE(Loudest(PlaySong(effects, second)), own_noise + 10) << "switched on again";
  });
}

TEST_F(RealEffects, MayOutliveTheirWindows) {
  test::XServer server;
  // The editor of ZamDelay crashes without OpenGL, which the server lacks.
  ForEach("Za(?!mDelay).*", [](scoped_refptr<DSPPlugin> plugin) {
    EXPECT_TRUE(plugin->Config(test::TestWindow().handle()));
    plugin->Idle();
    EXPECT_TRUE(plugin->UnLoad());
  });
}

}  // namespace
