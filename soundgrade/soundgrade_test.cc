#include "soundgrade/soundgrade.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "tests/support/media.h"

namespace soundgrade {
namespace {

namespace fs = std::filesystem;
using namespace test;

fs::path Built(const std::string& name) {
  return fs::path(base::OwnModuleFolder().AsUTF8()) / name;
}

// Runs the program, which must print one number and nothing else, and exit with 0.
int Grade(const std::string& arguments, const std::string& program = Built("soundgrade")) {
  const std::string command = "'" + program + "' " + arguments;
  const std::string output = PathForMedia("printed.txt");
  EXPECT_EQ(std::system((command + " >" + output + " 2>&1").c_str()), 0);
  const std::string printed = ReadFile(output);
  const int number = std::atoi(printed.c_str());
  EXPECT_EQ(printed, std::to_string(number) + "\n");
  return number;
}

// A copy of the program, with this library as its zmplayer, or with none.
std::string ProgramWith(const std::string& library) {
  const fs::path folder = PathForMedia("with-" + library);
  fs::create_directory(folder);
  fs::copy(Built("soundgrade"), folder);
  if (!library.empty()) fs::copy(Built(library), folder / "zmplayer.so");
  return folder / "soundgrade";
}

std::string Noise(const std::string& name, int seconds) {
  return MakeMedia(
      name, "-f lavfi -i anoisesrc=d=" + std::to_string(seconds) + ":r=44100:a=0.5:seed=1 -ac 2");
}

TEST(Soundgrade, FindsWhereAnEncoderHasCutOff) {
  const std::string wave = Noise("噪音.wav", 30);
  const auto mp3 = [&](const std::string& cutoff) {
    return MakeMedia("n.mp3", "-i " + wave + " -b:a 256k -cutoff " + cutoff);
  };
  EXPECT_NEAR(Grade(wave), 21'900, 150);
  EXPECT_NEAR(Grade(mp3("19000")), 18'800, 200);
  EXPECT_NEAR(Grade(mp3("16000")), 16'350, 350);
  EXPECT_NEAR(Grade(MakeMedia("n.flac", "-i " + wave + " -sample_fmt s32")), 21'900, 150);
}

TEST(Soundgrade, PrintsZeroForEveryFailure) {
  const std::string pipe = PathForMedia("pipe");
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  for (const std::string& arguments :
       {std::string(), PathForMedia("missing.mp3"), WriteFile("empty.mp3", ""),
        WriteFile("text.mp3", "No sound here."), Noise("short.wav", 12), PathForMedia(""), pipe}) {
    EXPECT_EQ(Grade(arguments), 0) << arguments;
  }
  const std::string song = Noise("song.wav", 17);
  EXPECT_GT(Grade(song), 0);
  EXPECT_EQ(Grade(song, ProgramWith("")), 0);
  EXPECT_EQ(Grade(song, ProgramWith("zmplayer.so")), 0);  // that lacks the player core
  EXPECT_EQ(Grade(song, ProgramWith("platform.so")), 0);  // that lacks the exports
}

TEST(Soundgrade, AveragesAllButTheLastElevenValues) {
  const struct {
    const char* what;
    const char* script;
    int hertz;
  } cases[] = {
      {"twelve values", "44100  240 513 372", 16020},
      {"eleven", "44100  239 513 372", 0},
      {"the mean", "51200  20 513 320  20 513 322  20 513 324  220 513 100", 16100},
      {"the highest step of 20 spectra", "51200  1 513 400  239 513 100", 20000},
      {"no step", "44100  240 513 0", 43},
      {"one-bit audio", "11289600  240 513 500", 5'512'500},
      {"a larger spectrum ends it", "44100  240 513 372  1 4097 100  240 513 100", 16020},
      {"so does one of a single bin", "44100  240 513 372  1 1 1  240 513 100", 16020},
  };
  const std::string program = ProgramWith("scripted_zmplayer.so");
  for (const auto& c : cases) {
    EXPECT_EQ(Grade(WriteFile("script", c.script), program), c.hertz) << c.what;
  }
}

bool IsPlayerCoreLoaded() {
  return std::ranges::any_of(base::LoadedModules(), [](const base::FilePath& module) {
    return module.value().ends_with(L"/playcore.so");
  });
}

TEST(Soundgrade, TellsWhatTheProbeKnowsAndUnloadsAll) {
  {
    AnalyzerContext context;
    ASSERT_TRUE(LoadPlayerCore(&context));
    EXPECT_TRUE(IsPlayerCoreLoaded());
    const auto line = [&](const std::string& path) {
      return BuildResultLine(base::FilePath::FromUTF8(path), context);
    };
    EXPECT_EQ(line(Noise("song.wav", 2)), L"44100|1411200|2|0|20000000|wav");
    EXPECT_EQ(line(WriteFile("text.mp3", "No sound here.")), L"0|0|0|0|0|[Unknown]");
    EXPECT_EQ(line(WriteFile("empty.mp3", "")), L"");
  }
  EXPECT_FALSE(IsPlayerCoreLoaded());
}

}  // namespace
}  // namespace soundgrade
