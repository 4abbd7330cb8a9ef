// VST 2 effects as Debian has them.
#include <algorithm>
#include <filesystem>
#include <functional>

#include "platform/shared/testing/x_server.h"
#include "tests/dsp/effect_host.h"

namespace {

class RealEffects : public testing::Test {
 protected:
  // With each of them but one, loaded and switched on.
  static void ForEach(const std::function<void(scoped_refptr<DSPPlugin>)>& use,
                      const std::string& left_out = "") {
#ifdef ZENMO_SANITIZED
    GTEST_SKIP() << "the sanitizers would report the effects' own faults";
#endif
    int effects = 0;
    std::error_code missing;
    for (const auto& file : std::filesystem::directory_iterator("/usr/lib/vst", missing)) {
      const std::string name = file.path().filename();
      if (!name.starts_with("Za") || name == left_out) continue;
      SCOPED_TRACE(file.path());
      scoped_refptr<DSPPlugin> plugin;
      ASSERT_TRUE(DSPPlugin::CreatePlugin(file.path().wstring().c_str(), true, plugin.Receive()));
      plugin->Enable(true);
      use(std::move(plugin));
      ++effects;
    }
    if (effects == 0) GTEST_SKIP() << "zam-plugins isn't installed";
  }
};

TEST_F(RealEffects, TakeTheLongBlocksOfAHighRate) {
  ForEach([](scoped_refptr<DSPPlugin> plugin) {
    DSPManager manager;
    manager.AddPlugin(plugin.get(), 0);
    EXPECT_EQ(Play(manager.InitDspManager(), Ramp(38'400), 2, 192'000).size(), 38'400u);
  });
}

// The loudest sample that an effect makes of a second of silence.
int HearSilence(IExternalDSPSet* effects) {
  int loudest = 0;
  for (int i = 0; i < 30; ++i) {
    for (int sample : Play(effects, std::vector<int16_t>(2 * 1470))) {
      loudest = std::max(loudest, std::abs(sample));
    }
  }
  return loudest;
}

TEST_F(RealEffects, ComeBackWithoutOldSound) {
  ForEach([](scoped_refptr<DSPPlugin> plugin) {
    DSPManager manager;
    manager.AddPlugin(plugin.get(), 0);
    IExternalDSPSet* const effects = manager.InitDspManager();
    const int own_noise = HearSilence(effects);
    for (int i = 0; i < 30; ++i) Play(effects, Ramp(2 * 1470));
    plugin->Enable(false);
    Play(effects, Ramp(2 * 1470));
    plugin->Enable(true);
    EXPECT_LE(HearSilence(effects), own_noise + 200);  // one of them can't forget all
  });
}

TEST_F(RealEffects, MayOutliveTheirWindows) {
  test::XServer server;
  ForEach(
      [](scoped_refptr<DSPPlugin> plugin) {
        EXPECT_TRUE(plugin->Config(test::TestWindow().handle()));
        plugin->Idle();
        EXPECT_TRUE(plugin->UnLoad());
      },
      "ZamDelay-vst.so");  // its editor crashes without OpenGL, which the server lacks
}

}  // namespace
