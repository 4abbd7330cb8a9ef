#include <gtest/gtest.h>
#include <sys/wait.h>

#include <filesystem>

#include "common/data_folder.h"
#include "setupaid/testing/installer.h"
#include "setupaid/testing/surroundings.h"
#include "tests/support/media.h"

namespace test {
namespace {

constexpr int kKilled = 128 + SIGKILL;

std::string DaemonFile() { return GetDataFolder(L"deamon.dat").AsUTF8(); }

std::string DaemonRecord(char state, bool was_reset) {
  std::string record(176, 'x');
  record.replace(0, 4, {state, 0, 0, 0});
  if (was_reset) record.replace(164, 4, {0x2C, 0x01, 0, 0});
  return record;
}

// Returns once a child has ended, and leaves it a zombie.
void WaitForZombie() {
  siginfo_t info;
  ASSERT_EQ(waitid(P_ALL, 0, &info, WEXITED | WNOWAIT), 0);
}

TEST(SetupPrograms, TellHowTheyEnded) {
  const std::pair<std::string, Texts> cases[] = {
      {R"(sh -c "exit 7")", {"0", "7"}},
      {R"(  \bin\sh.exe  -c "kill -TERM $$")", {"0", "143"}},
      {R"(sh -c "exit $#" zero "a b" "" c"d e")", {"0", "3"}},
      {R"(test \"a\b = "\"a\b")", {"0", "0"}},
      {"no-such-program-here", {"196607", "-1"}},
      {Put(OwnPath("text"), "not a program"), {"393215", "-1"}},
  };
  Installer installer;
  for (const auto& [command, outcome] : cases) {
    SCOPED_TRACE(command);
    EXPECT_EQ(installer.Call("k06", {command, "-1"}), outcome);
    const std::string handle = installer.Call("k07", {command}).at(0);
    EXPECT_EQ(handle != "0", outcome[0] == "0");
    if (handle != "0") {
      EXPECT_EQ(installer.Call("k08", {handle, "60000"}), outcome);
    }
    EXPECT_EQ(installer.Call("k08", {handle, "0"}), (Texts{"458751", "-1"}));
  }
}

TEST(SetupPrograms, MeetNoShell) {
  EXPECT_EQ(Installer().Call("k06", {"touch " + OwnPath("a;b"), "-1"}), (Texts{"0", "0"}));
  EXPECT_TRUE(std::filesystem::exists(OwnPath("a;b")));
}

TEST(SetupPrograms, OutlastTheirWaitAndAreCollectedLater) {
  if (RanInProcessNamespace()) return;
  Installer installer;
  EXPECT_EQ(installer.Call("k06", {"sleep 100", "100"}), (Texts{"258", "259"}));
  EXPECT_EQ(installer.Call("k10", {"sleep"}), Texts{"1"});
  WaitForZombie();
  const Texts handle = installer.Call("k07", {R"(sh -c "exit 3")"});
  WaitForZombie();
  installer.Call("k02");
  EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1);
  EXPECT_EQ(installer.Call("k08", {handle.at(0), "0"}), (Texts{"0", "3"}));
}

TEST(SetupProcesses, AreFoundByTheirWholeNameAndKilledOneAtATime) {
  if (RanInProcessNamespace()) return;
  Installer installer;
  EXPECT_EQ(installer.Call("k09", {"setupaid_host_test"}), Texts{"0"});
  StandIn first("a_name_longer_than_fifteen");
  StandIn second("a_name_longer_than_fifteen");
  std::filesystem::remove(first.path());
  EXPECT_EQ(installer.Call("k09", {"a_name_longer_t"}), Texts{"0"});
  EXPECT_EQ(installer.Call("k09", {"A_NAME_longer_than_fifteen.EXE"}), Texts{"1"});

  EXPECT_EQ(installer.Call("k10", {"a_name_longer_than_fifteen"}), Texts{"1"});
  EXPECT_EQ(first.WaitForExitCode(), kKilled);
  EXPECT_TRUE(second.IsRunning());
  EXPECT_EQ(installer.Call("k10", {"a_name_longer_than_fifteen"}), Texts{"1"});
  WaitForZombie();
  EXPECT_EQ(installer.Call("k09", {"a_name_longer_than_fifteen"}), Texts{"0"});
}

TEST(SetupPlayer, QuitsByItselfThoughItsWindowsCloseFirst) {
  if (RanInProcessNamespace()) return;
  for (const char* title : {"Orvex Kelo", "ZENMO Kelo"}) {
    StandIn player("zenmo_kelo", {"player", title});
    EXPECT_EQ(Installer().Call("k03", {"30000", "5000"}), Texts{"0"});
    EXPECT_FALSE(player.IsRunning());
    EXPECT_EQ(player.WaitForExitCode(), 0);
  }
}

TEST(SetupPlayer, IsKilledAfterTheFirstWaitWhenItHangs) {
  if (RanInProcessNamespace()) return;
  for (const char state : {9, 8}) {
    Put(DaemonFile(), DaemonRecord(state, false));
    StandIn player("zenmo_kelo", {"player", "ZENMO Kelo"});
    player.Stop();
    const base::TimeTicks start = base::TimeTicks::Now();
    EXPECT_EQ(Installer().Call("k03", {"200", "-1"}), Texts{"0"});
    EXPECT_GE((base::TimeTicks::Now() - start).InMilliseconds(), 200);
    EXPECT_EQ(player.WaitForExitCode(), kKilled);
    EXPECT_EQ(ReadFile(DaemonFile()), DaemonRecord(state, state == 9));
  }
}

TEST(SetupPlayer, IsKilledAtOnceWithoutAMainWindow) {
  if (RanInProcessNamespace()) return;
  StandIn player("zenmo_kelo");
  EXPECT_EQ(Installer().Call("k03", {"-1", "-1"}), Texts{"458751"});
  EXPECT_EQ(player.WaitForExitCode(), kKilled);
  EXPECT_FALSE(base::PathExists(GetDataFolder()));
}

TEST(SetupPlayer, HasItsDaemonStateResetOnlyOnce) {
  if (RanInProcessNamespace()) return;
  base::CreateDirectory(GetDataFolder());
  Installer installer;
  const auto kill_player = [&installer] {
    StandIn player("zenmo_kelo");
    EXPECT_EQ(installer.Call("k10", {"Zenmo_KELO.exe"}), Texts{"1"});
  };
  kill_player();
  EXPECT_EQ(ReadFile(DaemonFile()), std::string(176, '\0'));
  Put(DaemonFile(), DaemonRecord(9, false));
  kill_player();
  EXPECT_EQ(ReadFile(DaemonFile()), DaemonRecord(9, false));
}

}  // namespace
}  // namespace test
