// The example player without a sound device, and on a disc.
#include <gmock/gmock.h>
#include <sys/wait.h>

#include "platform/base/native_library.h"
#include "platform/cdrom/testing/test_discs.h"
#include "tests/support/media.h"

namespace {

// Runs the built example player through the shell and checks its exit code and, for most runs, the
// words it prints. The settings reach it as environment variables in front of the command, and
// each run has a time limit, so that a player that hangs fails the test instead of stopping it.
// The codes tell a sound device or track that can't be used (1) from an argument that is refused
// (2).
TEST(ExamplePlayer, SaysWhyNothingIsHeard) {
  const std::string song = test::MakeMedia("short.wav", "-f lavfi -i sine=d=0.2");
  const std::string no_cards = "ALSA_CONFIG_PATH=" + test::WriteFile("no_cards.conf", "");
  const struct {
    std::string sound, argument;
    int exit_code;
    const char* words;
  } cases[] = {
      {"alsa:missing", song, 1, "The sound device can't be used"},
      {"", song, 0, "There is no sound device"},
      {"null", "--help", 0, "Usage: play"},
      {"null", "-h", 0, "Usage: play"},
      {"null", song + " " + song, 2, "One song"},
      {"null", "/tmp", 2, "a folder"},
      {"null", "album.CUE", 2, "a cue sheet"},
      {"null", "album.zip", 2, "an archive"},
      {"null", "https://127.0.0.1/song.mp3", 2, "no https"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.words);
    const std::string output = test::PathForMedia("play.txt");
    const int status =
        system((no_cards + " ZENMO_SOUND=" + c.sound + " timeout 30 " +
                base::OwnModuleFolder().AsUTF8() + "/play " + c.argument + " >" + output + " 2>&1")
                   .c_str());
    // system returns a wait status, not the exit code; a run that timeout had to end gives 124
    // here.
    EXPECT_EQ(WEXITSTATUS(status), c.exit_code);
    EXPECT_THAT(test::ReadFile(output), testing::HasSubstr(c.words));
  }
}

TEST(ExamplePlayer, PlaysATrackOfADisc) {
  const test::AudioCd cd(
      "TRACK 01 AUDIO\n INDEX 01 00:00:00\nTRACK 02 AUDIO\n INDEX 01 00:19:50\n");
  const std::string play = "ZENMO_SOUND=null ZENMO_CD_DRIVES=D=" + cd.cue_sheet + " timeout 60 " +
                           base::OwnModuleFolder().AsUTF8() + "/play >/dev/null 2>&1 ";
  EXPECT_EQ(WEXITSTATUS(system((play + R"('D:\Track02.cda')").c_str())), 0);
  // The sheet has two tracks, so the third isn't there.
  EXPECT_EQ(WEXITSTATUS(system((play + R"('D:\Track03.cda')").c_str())), 1);
}

}  // namespace
