/*
 * Runs ScaleVolume through the real ALSA mixer on a fake card whose steps the test sets and reads
 * back directly. A configuration file makes the fake the default card, and each case opens the
 * mixer anew.
 */
#include "dsp/plugins/system_volume.h"

#include <gtest/gtest.h>

#include <array>

#include "dsp/plugins/alsa_volume.h"
#include "platform/base/native_library.h"
#include "tests/dsp/effects/fake_card.h"
#include "tests/support/media.h"

namespace dsp {
namespace {

// Through ALSA's own mixer, on a control plug-in in the place of a card.
TEST(ScaleVolume, ChangesEachChannelOfACardByTheFactorsLevel) {
  const base::FilePath path = base::OwnModuleFolder().Append(L"effects/fake_card.so");
  const base::ScopedNativeLibrary library(path);
  // ALSA loads the library from the same path and so shares this copy, which lets the test reach
  // the card that the mixer sees.
  FakeCard* const card = library.Get<GetFakeCardFunction>("GetFakeCard")();
  const std::string config =
      "ctl_type.fake { lib \"" + path.AsUTF8() + "\" }\nctl.default { type fake }\n";
  setenv("ALSA_CONFIG_PATH", test::WriteFile("card.conf", config).c_str(), 1);

  constexpr double kUp = 1.5, kDown = 1 / 1.5;  // 3.5 dB: seven steps
  // Seven steps up take 36 and 30 to 43 and 37. Seven down from 8 would be 1, so it stops at the
  // floor of 5, while 4 already lies below and stays. Without levels the steps themselves are
  // multiplied: 40 * 1.5 = 60.
  const struct {
    const char* what;
    FakeCard before;
    double factor;
    std::array<long, 2> after;
  } cases[] = {
      {"up, with the balance", {.steps = {36, 30}}, kUp, {43, 37}},
      {"and back", {.steps = {43, 37}}, kDown, {36, 30}},
      {"no higher than full", {.steps = {97, 90}}, kUp, {100, 97}},
      {"far below -26 dB", {.steps = {20, 20}}, kDown, {13, 13}},
      {"at the floor", {.steps = {8, 4}}, kDown, {5, 4}},
      {"muted", {.steps = {36, 30}, .on = false}, kUp, {36, 30}},
      {"steps alone", {.steps = {40, 20}, .tells_levels = false}, kUp, {60, 30}},
      {"no master", {.name = "PCM", .steps = {36, 30}}, kUp, {43, 37}},
      {"no master, one side at the floor", {.name = "PCM", .steps = {5, 30}}, kDown, {5, 30}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    *card = c.before;
    const std::optional<SystemVolume> volume = OpenAlsaVolume("default");
    ASSERT_TRUE(volume);
    ScaleVolume(*volume, c.factor);
    EXPECT_EQ(card->steps, c.after);
  }
  EXPECT_FALSE(OpenAlsaVolume("none"));
  unsetenv("ALSA_CONFIG_PATH");
}

}  // namespace
}  // namespace dsp
