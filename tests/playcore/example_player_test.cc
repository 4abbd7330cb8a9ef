// What the example player says when it can't be heard.
#include <gmock/gmock.h>
#include <sys/wait.h>

#include "platform/base/native_library.h"
#include "tests/support/media.h"

namespace {

TEST(ExamplePlayer, SaysWhyNothingIsHeard) {
  const std::string song = test::MakeMedia("short.wav", "-f lavfi -i sine=d=0.2");
  // Unloading the library leaves its list of devices and ALSA's configuration behind.
  const std::string no_cards =
      "ASAN_OPTIONS=detect_leaks=0 ALSA_CONFIG_PATH=" + test::WriteFile("no_cards.conf", "");
  const struct {
    std::string sound, argument;
    int exit_code;
    const char* words;
  } cases[] = {
      {"alsa:missing", song, 1, "The sound device can't be used"},
      {"", song, 0, "There is no sound device"},
      {"null", "--help", 0, "Usage: play"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.words);
    const std::string output = test::PathForMedia("play.txt");
    const int status =
        system((no_cards + " ZENMO_SOUND=" + c.sound + " timeout 30 " +
                base::OwnModuleFolder().AsUTF8() + "/play " + c.argument + " >" + output + " 2>&1")
                   .c_str());
    EXPECT_EQ(WEXITSTATUS(status), c.exit_code);
    EXPECT_THAT(test::ReadFile(output), testing::HasSubstr(c.words));
  }
}

}  // namespace
