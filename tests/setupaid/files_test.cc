#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>

#include "platform/base/encodings.h"
#include "setupaid/testing/installer.h"
#include "setupaid/testing/surroundings.h"
#include "tests/support/media.h"

namespace test {
namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;

const Texts kYes = {"1"};
const Texts kNo = {"0"};

// While it lives, no file grows beyond two bytes.
class FullDisk {
 public:
  FullDisk() {
    getrlimit(RLIMIT_FSIZE, &before_);
    const rlimit small = {2, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &before_);
    std::signal(SIGXFSZ, handler_);
  }

 private:
  const sighandler_t handler_ = std::signal(SIGXFSZ, SIG_IGN);
  rlimit before_;
};

// Its section "Log" has the lines from `first` to `last`, of 300 characters each.
std::string LogFile(int first, int last, bool utf16 = false) {
  std::wstring text = L"[Before]\r\na=中\r\n[Log]\r\n";
  for (int i = first; i <= last; ++i) {
    text += (std::to_wstring(i) + L"=" + std::wstring(300, L'x')).substr(0, 300) + L"\r\n";
  }
  text += L"[After]\r\n; note\r\nb=2\r\n";
  if (!utf16) return base::WideToUTF8(text);
  const std::u16string units = base::WideToUTF16(L"\uFEFF" + text);
  return std::string(reinterpret_cast<const char*>(units.data()), units.size() * 2);
}

std::vector<std::string> MenuEntries() {
  const fs::path folder = fs::path(std::getenv("XDG_DATA_HOME")) / "applications";
  std::vector<std::string> entries;
  for (const auto& entry : fs::directory_iterator(folder)) entries.push_back(entry.path());
  return entries;
}

class SetupFiles : public testing::Test {
 protected:
  Installer installer_;
  const std::string file_ = OwnPath("file");
};

TEST_F(SetupFiles, TellTheirVersion) {
  const std::string program = base::OwnModuleFolder().AsUTF8() + "\\setupaid_stand_in";
  EXPECT_EQ(installer_.Call("k04", {program}), Texts{"8205"});
  EXPECT_EQ(installer_.Call("k05", {program}), (Texts{"1", "8.2.5.1234"}));
  EXPECT_EQ(installer_.Call("k04", {Put(file_, "text")}), kNo);
  EXPECT_EQ(installer_.Call("k05", {file_}), (Texts{"0", ""}));
}

TEST_F(SetupFiles, AreNotWritableWhileInUse) {
  const Texts files = {OwnPath("program"), OwnPath("library.so"), Put(file_, "text")};
  fs::copy_file(base::OwnModuleFolder().AsUTF8() + "/discverify.so", files[1]);
  {
    const base::ScopedNativeLibrary library(base::FilePath::FromUTF8(files[1]));
    ASSERT_TRUE(library.is_valid());
    const StandIn running("program");
    const auto reader =
        ChildProcess::Start({"sh", "-c", R"(exec <"$0"; : >"$0.open"; exec sleep 100)", file_});
    EXPECT_TRUE(WaitForFile(file_ + ".open"));
    for (const std::string& file : files) EXPECT_EQ(installer_.Call("k17", {file}), kNo) << file;
    EXPECT_EQ(installer_.Call("k19", {file_}), kNo);
    kill(reader->id(), SIGKILL);
    reader->Wait();
  }
  for (const std::string& file : files) EXPECT_EQ(installer_.Call("k17", {file}), kYes) << file;
  EXPECT_EQ(ReadFile(file_), "text");
}

TEST_F(SetupFiles, MayBeOpenedByOthersDuringACheck) {
  const auto opener = ChildProcess::Start(
      {"sh", "-c", R"(for i in $(seq 3000); do : <"$0"; done)", Put(file_, "text")});
  while (!opener->Wait(base::TimeDelta())) installer_.Call("k17", {file_});
  EXPECT_EQ(opener->exit_code(), 0);
}

TEST_F(SetupFiles, ANamedPipeHoldsUpNothing) {
  ASSERT_EQ(mkfifo(file_.c_str(), 0600), 0);
  for (const char* name : {"k04", "k17", "k19", "k20", "k21"}) {
    EXPECT_EQ(installer_.Call(name, {file_}), kNo) << name;
  }
}

TEST_F(SetupFiles, ADeviceStaysOne) {
  if (mknod(file_.c_str(), S_IFCHR | 0600, makedev(1, 3)) != 0) GTEST_SKIP() << "needs root";
  const std::string link = OwnPath("link");
  fs::create_symlink("file", link);
  for (const char* name : {"k19", "k20"}) {
    EXPECT_EQ(installer_.Call(name, {file_}), kNo) << name;
    EXPECT_EQ(installer_.Call(name, {link}), kNo) << name;
    EXPECT_TRUE(fs::is_character_file(file_)) << name;
  }
}

TEST_F(SetupFiles, AreConvertedOnlyFromCodePage936) {
  const struct {
    const char* name;
    std::string before;
    std::string after;  // empty for a refusal
  } cases[] = {
      {"k19", "\xD6\xD0\xCE\xC4", "\xFF\xFE\x2D\x4E\x87\x65"},
      {"k20", "\xD6\xD0\xCE\xC4", "\xE4\xB8\xAD\xE6\x96\x87"},
      {"k19", "", "\xFF\xFE"},
      {"k19", "\xFF\xFE\x2D\x4E\x87\x65", ""},
      {"k19", "a\0b"s, ""},
      {"k20", "a\xD6", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.before));
    EXPECT_EQ(installer_.Call(c.name, {Put(file_, c.before)}), c.after.empty() ? kNo : kYes);
    EXPECT_EQ(ReadFile(file_), c.after.empty() ? c.before : c.after);
  }
}

TEST_F(SetupFiles, StayTheirOwnersAndBehindTheirLinks) {
  constexpr uid_t kUser = 65534;
  const std::string link = OwnPath("link");
  fs::create_symlink("file", link);
  std::string text = "[Log]\n";
  for (int i = 0; i < 100; ++i) text += "\xD6\xD0=1\n";
  for (const Texts& call : {Texts{"k19", link}, {"k20", link}, {"k24", link, "Log"}}) {
    SCOPED_TRACE(call[0]);
    Put(file_, text);
    fs::permissions(file_, fs::perms::owner_read | fs::perms::owner_write);
    const bool is_root = chown(file_.c_str(), kUser, kUser) == 0;
    EXPECT_EQ(installer_.Call(call[0].c_str(), {call.begin() + 1, call.end()}), kYes);
    struct stat after;
    ASSERT_EQ(stat(file_.c_str(), &after), 0);
    EXPECT_EQ(after.st_uid, is_root ? kUser : getuid());
    EXPECT_EQ(after.st_mode & 0777, 0600u);
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_NE(ReadFile(file_), text);
  }
}

TEST_F(SetupFiles, SurviveAFullDisk) {
  const std::string text = LogFile(1, 100);
  const std::string log = Put(OwnPath("log"), text);
  Put(file_, "\xD6\xD0\xCE\xC4");
  Texts converted, trimmed;
  {
    const FullDisk full;
    converted = installer_.Call("k19", {file_});
    trimmed = installer_.Call("k24", {log, "Log"});
  }
  EXPECT_EQ(converted, kNo);
  EXPECT_EQ(trimmed, kNo);
  EXPECT_EQ(ReadFile(file_), "\xD6\xD0\xCE\xC4");
  EXPECT_EQ(ReadFile(log), text);
  EXPECT_EQ(std::distance(fs::directory_iterator(OwnPath("")), {}), 2);
}

TEST_F(SetupFiles, AreComparedWithACrc) {
  EXPECT_EQ(installer_.Call("k21", {Put(file_, "abc"), "891568578"}), kYes);
  EXPECT_EQ(installer_.Call("k21", {file_, "891568579"}), kNo);
  EXPECT_EQ(installer_.Call("k21", {Put(file_, std::string(1'000'000, 'a')), "3693461436"}), kYes);
  EXPECT_EQ(installer_.Call("k21", {Put(file_, ""), "0"}), kNo);
}

TEST_F(SetupFiles, TheLogIsJoined) {
  Put(file_, "[SetupLog]\nstep 1=ok now\nb=c\n[Other]\nd=e\n");
  EXPECT_EQ(installer_.Call("k22", {file_}), (Texts{"1", "step_1=ok now|b=c"}));
  EXPECT_EQ(installer_.Call("k23", {file_}), (Texts{"1", "step_1%3Dok+now%7Cb%3Dc"}));
}

TEST_F(SetupFiles, ALongSectionKeepsItsNewestLines) {
  for (const auto& [lines, first_kept] : {std::pair(99, 1), {100, 50}, {200, 150}}) {
    for (const bool utf16 : {false, true}) {
      EXPECT_EQ(installer_.Call("k24", {Put(file_, LogFile(1, lines, utf16)), "log"}), kYes);
      EXPECT_TRUE(ReadFile(file_) == LogFile(first_kept, lines, utf16)) << lines << " " << utf16;
    }
  }
}

TEST_F(SetupFiles, APinnedProgramStartsFromTheMenu) {
  for (const char* folder : {"a b$中", "\"`id`';#", "100%f"}) {
    SCOPED_TRACE(folder);
    const std::string program = Put(OwnPath(folder + "/player"s), "#!/bin/sh\n: >\"$0.ran\"\n");
    fs::permissions(program, fs::perms::owner_all);
    ASSERT_EQ(installer_.Call("k11", {program}), kYes);
    const Texts entries = MenuEntries();
    ASSERT_EQ(entries.size(), 1u);
    EXPECT_EQ(RunProgram({"desktop-file-validate", entries[0]}), 0);
    ASSERT_EQ(
        RunProgram({"env", "DBUS_SESSION_BUS_ADDRESS=disabled:", "gio", "launch", entries[0]}), 0);
    EXPECT_TRUE(WaitForFile(program + ".ran"));
    EXPECT_EQ(installer_.Call("k12", {OwnPath(folder + "/./player"s)}), kYes);
    EXPECT_THAT(MenuEntries(), testing::IsEmpty());
  }
}

TEST_F(SetupFiles, ADesktopEntryIsPinnedAsItIs) {
  const std::string entry = Put(OwnPath("player.desktop"), "[Desktop Entry]\nName=Kelo\n");
  EXPECT_EQ(installer_.Call("k11", {"."}), kNo);
  EXPECT_EQ(installer_.Call("k11", {OwnPath("missing")}), kNo);
  ASSERT_EQ(installer_.Call("k11", {entry}), kYes);
  EXPECT_EQ(ReadFile(MenuEntries().at(0)), ReadFile(entry));
  EXPECT_EQ(installer_.Call("k12", {entry}), kYes);
}

}  // namespace
}  // namespace test
