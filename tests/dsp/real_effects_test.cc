// VST 2 effects as Debian has them.
#include <filesystem>

#include "tests/dsp/effect_host.h"

namespace {

TEST(RealEffects, TakeTheLongBlocksOfAHighRate) {
#ifdef ZENMO_SANITIZED
  GTEST_SKIP() << "the sanitizers would report the effects' own faults";
#endif
  int effects = 0;
  std::error_code missing;
  for (const auto& file : std::filesystem::directory_iterator("/usr/lib/vst", missing)) {
    if (!file.path().filename().string().starts_with("Za")) continue;
    SCOPED_TRACE(file.path());
    DSPManager manager;
    scoped_refptr<DSPPlugin> plugin;
    ASSERT_TRUE(DSPPlugin::CreatePlugin(file.path().wstring().c_str(), true, plugin.Receive()));
    manager.AddPlugin(plugin.get(), 0);
    plugin->Enable(true);
    EXPECT_EQ(Play(manager.InitDspManager(), Ramp(38'400), 2, 192'000).size(), 38'400u);
    manager.UpdateOrder({}, 0);
    ++effects;
  }
  if (effects == 0) GTEST_SKIP() << "zam-plugins isn't installed";
}

}  // namespace
