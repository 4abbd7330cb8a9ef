/*
 * Checks the defaults of the shared settings record, reached through the exported function. Since
 * the process has only one, nothing may change these settings before the test runs.
 */
#include "playcore/common/player_settings.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "platform/base/encodings.h"

namespace playcore {
namespace {

TEST(PlayerSettings, StartsWithItsDefaults) {
  PlayerSettings* settings = GetPlayerSettings();
  EXPECT_EQ(settings, PlayerSettings::GetInstance());
  EXPECT_EQ(settings->GetProxy().type, 2);
  EXPECT_FALSE(settings->GetProxy().enabled);
  EXPECT_EQ(settings->GetBufferDuration().InMilliseconds(), 4000);
  EXPECT_EQ(settings->GetInitialBufferDuration().InMilliseconds(), 1000);
  EXPECT_TRUE(settings->GetCustomPresenter());
  EXPECT_EQ(settings->GetRetryLimit(), -1);
  // Needs XDG_DATA_HOME to be set, and the application data folder to be taken from it.
  EXPECT_EQ(settings->GetDataFolder(), base::UTF8ToWide(getenv("XDG_DATA_HOME")) + L"/Vadir8");
}

}  // namespace
}  // namespace playcore
