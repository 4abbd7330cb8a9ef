// The folder that `cmake --install` lays down, after it was moved.
#include <gmock/gmock.h>

#include <random>
#include <sstream>

#include "discverify/include/discverify.h"
#include "platform/base/native_library.h"
#include "setupaid/include/setupaid.h"
#include "tests/support/media.h"
#include "tests/support/servers/scripted_server.h"
#include "tests/whole_system/whole_run.h"

namespace {

namespace fs = std::filesystem;
using namespace test;
using testing::HasSubstr;
using testing::Not;

// The folder of this test's own binary, one level below the root of the build: CMakeCache.txt and
// the argument of `cmake --install` are both found through its parent.
const fs::path kBuilt = base::OwnModuleFolder().AsUTF8();

// Of a command that has to succeed.
std::string OutputOf(const std::string& command) {
  const Outcome outcome = RunCommand(command);
  // A failure is recorded with the command's whole output, but the test goes on, because a
  // function that returns a value can't use ASSERT_EQ.
  EXPECT_EQ(outcome.exit_code, 0) << command << "\n" << outcome.output;
  return outcome.output;
}

// The build folder may lie anywhere.
fs::path SourceFolder() {
  const std::string cache = ReadFile(kBuilt / "../CMakeCache.txt");
  const std::string key = "CMAKE_HOME_DIRECTORY:INTERNAL=";
  // From a line "CMAKE_HOME_DIRECTORY:INTERNAL=/src/app" this takes "/src/app": it begins just
  // after the equals sign and stops before the newline, which would otherwise become part of the
  // path.
  const size_t begin = cache.find(key) + key.size();
  return cache.substr(begin, cache.find('\n', begin) - begin);
}

// It builds host/*.cc into $DIR/bin/my_player.
std::string CompilerLineOfTheReadme() {
  std::istringstream readme(ReadFile(SourceFolder() / "README.md"));
  for (std::string line; std::getline(readme, line);) {
    if (line.find("c++ ") != line.npos && line.find("host/*.cc") != line.npos) return line;
  }
  throw std::runtime_error("the README has no compiler line");
}

class Delivery : public testing::Test {
 protected:
  Delivery() {
    fs::create_directories(work_ / "host");
    OutputOf("cmake --install '" + kBuilt.parent_path().string() + "' --prefix " +
             (work_ / "installed").string());
    // The installed files must not depend on the prefix they were installed to, so that place is
    // gone before a test looks at them.
    fs::rename(work_ / "installed", folder_);
  }
  ~Delivery() override { fs::remove_all(work_); }

  // Away from the sources, so that only the installed headers are there.
  void BuildHost() {
    // DIR is set by a command of its own. As a prefix of the compiler's command it would come too
    // late, since the shell expands $DIR before it applies such a prefix.
    OutputOf("cd " + work_.string() + " && DIR=" + folder_.string() + " && " +
             CompilerLineOfTheReadme());
  }
  void MoveOnceMore() {
    const fs::path place = work_ / "My player";
    // The exchange hands the old path to rename and stores the new one in folder_. The new name
    // has a space in it, so commands have to quote it from here on. BuildHost doesn't, and so has
    // to be called earlier.
    fs::rename(std::exchange(folder_, place), place);
  }
  // Quoted for a folder with a space, and with a space at the end so that arguments can be
  // appended directly.
  std::string Program(const char* name) const {
    return "'" + (folder_ / "bin" / name).string() + "' ";
  }

  const fs::path work_ = PathForMedia("delivery");
  fs::path folder_ = work_ / "moved";
};

TEST_F(Delivery, HasTheDeliverablesAndNothingOfTests) {
  std::vector<std::string> binaries;
  for (const auto& entry : fs::recursive_directory_iterator(folder_)) {
    // The name is taken relative to the folder, so that a "test" somewhere in the path of the work
    // folder doesn't count.
    const std::string name = entry.path().lexically_relative(folder_);
    EXPECT_THAT(name, Not(testing::ContainsRegex("test|bench|\\.cc$")));
    if (name.starts_with("bin/")) binaries.push_back(name.substr(4));
  }
  EXPECT_THAT(binaries, testing::UnorderedElementsAre(
                            "playcore.so", "codecs.so", "dsp.so", "deferred.so", "nettrans.so",
                            "peerhost", "faultmail", "soundgrade", "zmplayer.so", "discverify.so",
                            "setupaid.so", "platform.so"));
  const std::string needed = OutputOf("ldd " + folder_.string() + "/bin/*");
  EXPECT_THAT(needed, Not(HasSubstr("not found")));
  // A library that is found in the build folder would hide that the installed one is missing or
  // isn't looked for.
  EXPECT_THAT(needed, Not(HasSubstr(kBuilt.string())));
}

TEST_F(Delivery, TheLibrariesAndTheServiceWorkTogether) {
  MoveOnceMore();
  // These two aren't installed. The host loads its libraries from the folder that it lies in, so
  // beside the installed ones it uses those and not the ones of the build.
  for (const char* name : {"whole_host", "whole_host_module.so"}) {
    fs::copy(kBuilt / name, folder_ / "bin");
  }
  ExpectThatAllWorkTogether(folder_ / "bin");
}

TEST_F(Delivery, TheHelpersWork) {
  MoveOnceMore();
  const std::string song = MakeMedia(
      "cut.mp3", "-f lavfi -i anoisesrc=r=44100:d=20:seed=1 -ac 2 -b:a 256k -cutoff 16000");
  // The encoder cuts the noise off at 16000 Hz, and the program has to print a frequency between
  // 15000 and 17000. The fixed seed gives the same noise in each run.
  EXPECT_NEAR(std::stoi(OutputOf(Program("soundgrade") + song)), 16000, 1000);

  ScriptedServer server(HttpAnswer(200, "17"));
  // The exit code is the number in the server's answer, so 17 shows that the report went out and
  // the reply was read. OutputOf would take any code but 0 for a failure.
  EXPECT_EQ(RunCommand("ZENMO_REPORT_SERVER=" + server.Url("") + " " + Program("faultmail") +
                       "/stack " + WriteFile("stack.txt", "A report"))
                .exit_code,
            17);

  const base::FilePath bin = base::FilePath::FromUTF8((folder_ / "bin").string());
  const base::ScopedNativeLibrary discverify(bin.Append(L"discverify.so"));
  ASSERT_TRUE(discverify.is_valid());
  std::vector<float> noise(4 * 44100);
  // Without a seed of its own the generator starts from its default one, so each run tests the
  // same samples.
  std::minstd_rand random;
  for (float& sample : noise) sample = std::uniform_real_distribution(-0.5f, 0.5f)(random);
  EXPECT_TRUE(
      discverify.Get<decltype(Discverify)>("Discverify")(noise.data(), noise.size(), 44100));

  const base::ScopedNativeLibrary setupaid(bin.Append(L"setupaid.so"));
  ASSERT_TRUE(setupaid.is_valid());
  setupaid::StackEntry* stack = nullptr;
  // Both functions get the same stack, and each has to leave an entry on it; hence the check for
  // two linked entries below.
  for (const char* name : {"k00", "k02"}) {
    setupaid.Get<setupaid::SetupAidExport>(name)(nullptr, 1024, nullptr, &stack, nullptr);
  }
  ASSERT_TRUE(stack && stack->next);
  EXPECT_GE(wcslen(stack->text), 32u) << "a new GUID";
  // The second entry is reached through the first, so it is freed before it.
  free(stack->next);
  free(stack);
}

TEST_F(Delivery, TheReadmeBuildsTheExampleWhichPlaysASongAVideoAndAnAddress) {
  fs::copy(SourceFolder() / "host", work_ / "host");
  BuildHost();
  MoveOnceMore();

  const std::string tone = "-f lavfi -i sine=d=0.5:r=44100 -ac 2 ";
  ScriptedServer server(HttpAnswer(200, ReadFile(MakeMedia("served.mp3", tone))));
  const std::string heard = work_ / "heard.wav";
  for (const std::string& medium :
       {MakeMedia("song.flac", tone),
        MakeMedia("video.mp4", "-f lavfi -i testsrc=d=0.5:s=64x48 " + tone + "-pix_fmt yuv420p"),
        server.Url("/served.mp3")}) {
    SCOPED_TRACE(medium);
    // Otherwise the recording of the medium before could pass the check of the size.
    fs::remove(heard);
    EXPECT_THAT(OutputOf("ZENMO_SOUND=file:" + heard + " " + Program("my_player") + medium),
                HasSubstr("Ended"));
    // Four bytes make a frame of 16-bit stereo. The tone of 0.5 s gives 88200 bytes, and at least
    // 70560 have to arrive, which leaves room for a little loss at the ends.
    EXPECT_GT(fs::file_size(heard), 0.4 * 44100 * 4);
  }
}

// The build has compiled each public header by itself. Here all that they include is found,
// no two headers clash, and what they declare can be linked.
TEST_F(Delivery, AHostOfEverythingBuildsFromTheInstalledHeaders) {
  // The folder is walked in no particular order, so no header may count on another one being
  // included before it.
  std::string source;
  for (const auto& entry : fs::recursive_directory_iterator(folder_ / "include")) {
    if (entry.is_directory()) continue;
    source += "#include <" + entry.path().lexically_relative(folder_ / "include").string() + ">\n";
  }
  // The program is run as well as linked. Its exit code is 0 only if both calls in the last line
  // give false or zero, as they should for a message without content and with no service running.
  source += R"(
      int main() {
        DSPManager effects;
        lyric::LyricStorage lyrics;
        IPC::ChannelWin channel("nobody", IPC::ChannelWin::MODE_CLIENT, nullptr);
        IPC::Message message(IPC::kTransportDownDetail);
        DestroyWindow(CreateWindowW(L"host", nullptr, 0, 0, 10, 10, &DefWindowProcW));
        return transfer::ReadTransportDownDetail(message) || transfer::ShareData::GetServicePid();
      })";
  WriteFile("delivery/host/main.cc", source);
  BuildHost();
  OutputOf(Program("my_player"));
}

// An imported target has of the package's flags only those that CMake recognises.
TEST_F(Delivery, ACMakeProjectLinksThePackage) {
  WriteFile("delivery/CMakeLists.txt", R"(
      cmake_minimum_required(VERSION 3.25)
      project(my_player CXX)
      set(CMAKE_CXX_STANDARD 20)
      find_package(PkgConfig REQUIRED)
      pkg_check_modules(ZENMO REQUIRED IMPORTED_TARGET zenmo)
      add_executable(my_player host/main.cc)
      target_link_libraries(my_player PkgConfig::ZENMO))");
  WriteFile("delivery/host/main.cc", R"(
      #include "deferred/include/lyric_storage.h"
      #include "dsp/include/dsp_manager.h"
      int main() {
        DSPManager effects;
        lyric::LyricStorage lyrics;
      })");
  // The variable holds for the first cmake only, which is enough: configuring looks the package
  // up, and building uses what was found.
  OutputOf("cd " + work_.string() + " && PKG_CONFIG_PATH=" + folder_.string() +
           "/lib/pkgconfig cmake -B build && cmake --build build");
}

}  // namespace
