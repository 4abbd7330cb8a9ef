// An outside Winamp DSP effect, as a host loads it and the player hears it.
#include <thread>

#include "platform/shared/testing/x_server.h"
#include "tests/dsp/effect_host.h"
#include "tests/dsp/effects/doubling_effect.h"

namespace {

// The test and the plugin load the same library file, so effect_ points at the object that the
// plugin drives. Tests read running and parent from it, and set throws and description on it.
class WinampEffect : public testing::Test {
 protected:
  // The object lives in the library, not in the fixture, so it is reset before the plugin is made.
  // A flag set by an earlier test could otherwise carry over.
  WinampEffect() {
    *effect_ = {};
    EXPECT_TRUE(DSPPlugin::CreatePlugin(EffectPath(L"doubling_effect.so").c_str(), false,
                                        plugin_.Receive()));
    manager_.AddPlugin(plugin_.get(), 0);
  }

  // Declared first, because effect_ is initialised from it and because members are destroyed in
  // reverse order: the plugin and the manager go while this handle is still held.
  const base::ScopedNativeLibrary library_{base::FilePath(EffectPath(L"doubling_effect.so"))};
  DoublingEffect* const effect_ = library_.Get<GetDoublingEffectFunction>("GetDoublingEffect")();
  DSPManager manager_;
  scoped_refptr<DSPPlugin> plugin_;
};

TEST_F(WinampEffect, LeavesTheNextPieceUntouched) {
  EXPECT_TRUE(plugin_->Enable(true));
  const std::vector<int16_t> output = Play(manager_.InitDspManager(), Ramp(10000), 1);
  ASSERT_EQ(output.size(), 10000u);
  for (int i = 0; i < 10000; ++i) {
    // The effect works on pieces of 4096 samples, and doubling one stretches its first half over
    // the whole. For i = 5000 the piece starts at 4096, so the sample is 4096 + 904 / 2 = 4548.
    // Output running over into the next piece would spoil the values from 4096 on.
    const int piece = i / 4096 * 4096;
    ASSERT_EQ(output[i], piece + (i - piece) / 2);
  }
}

TEST_F(WinampEffect, RunsWhileItIsEnabled) {
  test::XServer server;
  test::TestWindow window;
  EXPECT_FALSE(plugin_->Config(window.handle()));
  EXPECT_EQ(Play(manager_.InitDspManager(), Ramp(100)), Ramp(100));
  EXPECT_TRUE(plugin_->Enable(true));
  EXPECT_FALSE(plugin_->Enable(true));
  EXPECT_TRUE(plugin_->IsActive());
  EXPECT_EQ(effect_->running, 1);
  EXPECT_TRUE(plugin_->Config(window.handle()));
  EXPECT_EQ(effect_->parent, window.handle());
  EXPECT_TRUE(plugin_->Enable(false));
  EXPECT_EQ(effect_->running, 0);
  EXPECT_FALSE(plugin_->Config(window.handle()));
  EXPECT_TRUE(plugin_->Enable(true));
  // Unloading must also stop an effect that is still enabled.
  plugin_->UnLoad();
  EXPECT_EQ(effect_->running, 0);
}

TEST_F(WinampEffect, IsLeftOutOnceItHasThrown) {
  EXPECT_TRUE(plugin_->Enable(true));
  effect_->throws = true;
  EXPECT_EQ(Play(manager_.InitDspManager(), Ramp(100)), Ramp(100));
  effect_->throws = false;
  // The effect would work again by now, yet the ramp still comes out unhalved: one throw is enough
  // to leave it out for later plays too.
  EXPECT_EQ(Play(manager_.InitDspManager(), Ramp(100)), Ramp(100));
}

TEST_F(WinampEffect, ComesAndGoesWhileSoundPlays) {
  std::thread player([&] {
    for (int i = 0; i < 1000; ++i) {
      // Sample 50 of the ramp is 50 without the effect and 25 with it; another value would mean a
      // half-applied change. A failed ASSERT leaves just this lambda, so the thread still ends and
      // can be joined.
      const int16_t heard = Play(manager_.InitDspManager(), Ramp(100), 1)[50];
      ASSERT_TRUE(heard == 50 || heard == 25) << heard;
    }
  });
  for (int i = 0; i < 200; ++i) {
    EXPECT_TRUE(plugin_->Enable(true));
    // Odd rounds unload the plugin while it is enabled, even rounds don't, so Load() has to
    // succeed from both states.
    if (i % 2) plugin_->UnLoad();
    EXPECT_TRUE(plugin_->Load());
    EXPECT_TRUE(plugin_->Enable(false));
  }
  player.join();
  EXPECT_EQ(effect_->running, 0);
}

TEST_F(WinampEffect, QuitsWhenTheProcessEnds) {
  ExpectToEndWith(manager_.InitDspManager(), [this] { plugin_->Enable(true); });
}

TEST_F(WinampEffect, IsNamedWithoutItsMaker) {
  // The maker's name is dropped whatever its case, but "Null" alone is not taken for it. The four
  // high bytes must come out as two Chinese characters, and a null description gives an empty
  // name.
  const struct {
    const char* description;
    const wchar_t* name;
  } cases[] = {{"Nullsoft Doubling", L"Doubling"},
               {"nullsoft", L""},
               {"Null \xD4\xF6\xD2\xE6", L"Null 增益"},
               {nullptr, L""}};
  for (const auto& c : cases) {
    effect_->description = c.description;
    scoped_refptr<DSPPlugin> plugin;
    EXPECT_TRUE(DSPPlugin::CreatePlugin(EffectPath(L"doubling_effect.so").c_str(), false,
                                        plugin.Receive()));
    EXPECT_STREQ(plugin->GetName(), c.name);
  }
}

}  // namespace
