// The main of every test program. A test finds folders of its own behind the
// three XDG variables, silence in place of sound device and microphone, windows off
// screen, and none of the user's settings. A network core that it starts stays off the LAN.
#include <gmock/gmock.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "tests/support/stay_off_the_network.h"

#ifdef __SANITIZE_THREAD__
// The player's threads leave signal handlers by an exception: that is how they
// survive a processor fault.
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_options() {
  return "report_signal_unsafe=0";
}
#endif

#ifdef __SANITIZE_ADDRESS__
// fontconfig holds its configuration by offsets, which the leak checker can't follow, and ALSA's
// null plug-in never frees its channel map.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig.so\nleak:libasound.so";
}
#endif

// Before static objects: one of them may be the first to ask for the sound devices.
__attribute__((constructor(101))) static void ChooseSilence() { setenv("ZENMO_SOUND", "null", 0); }

int main(int argc, char** argv) {
  testing::InitGoogleMock(&argc, argv);

  // A death test starts this program again and ends it without more ado: its folders lie in
  // those of the first one, which deletes them.
  constexpr char kHome[] = "ZENMO_TEST_HOME";
  const std::filesystem::path place =
      getenv(kHome) ? getenv(kHome) : std::filesystem::temp_directory_path();
  std::string home = place / "zenmo-test-XXXXXX";
  if (!mkdtemp(home.data())) return 1;
  setenv(kHome, home.c_str(), 1);
  for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"}) {
    std::string folder = home + "/" + name;
    mkdir(folder.c_str(), 0700);
    setenv(name, folder.c_str(), 1);
  }
  setenv("ZENMO_MICROPHONE", "null", 1);
  setenv("ZENMO_SCREEN", "null", 0);
  test::StayOffTheNetwork();

  int result = RUN_ALL_TESTS();
  std::error_code ignored;
  std::filesystem::remove_all(home, ignored);
  return result;
}
