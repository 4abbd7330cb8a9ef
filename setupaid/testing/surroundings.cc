#include "setupaid/testing/surroundings.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "platform/base/guid.h"
#include "platform/base/native_library.h"
#include "tests/support/media.h"
#include "tests/support/waiting.h"

namespace test {
namespace {

namespace fs = std::filesystem;

constexpr base::TimeDelta kPatience = base::TimeDelta::FromMinutes(1);

std::string CurrentTestName() {
  const testing::TestInfo* info = testing::UnitTest::GetInstance()->current_test_info();
  return std::string(info->test_suite_name()) + "." + info->name();
}

// The shell is the namespace's first process, which signals treat differently.
int RunInNamespace(const std::vector<std::string>& command) {
  std::vector<std::string> arguments = {"unshare",
                                        "--user",
                                        "--map-root-user",
                                        "--pid",
                                        "--fork",
                                        "--mount-proc",
                                        "--kill-child",
                                        "sh",
                                        "-c",
                                        "IN_PROCESS_NAMESPACE=1 \"$@\"; exit $?",
                                        "sh"};
  arguments.insert(arguments.end(), command.begin(), command.end());
  return RunProgram(arguments);
}

void RunCurrentTestInNamespace() {
  if (RunInNamespace({"true"}) != 0) {
    constexpr char kReason[] = "the system refuses a process namespace";
    if (std::getenv("CI")) FAIL() << kReason;
    GTEST_SKIP() << kReason;
  }
  EXPECT_EQ(RunInNamespace({fs::read_symlink("/proc/self/exe"), "--gtest_brief=1",
                            "--gtest_filter=" + CurrentTestName()}),
            0);
}

}  // namespace

bool RanInProcessNamespace() {
  if (std::getenv("IN_PROCESS_NAMESPACE")) return false;
  RunCurrentTestInNamespace();
  return true;
}

std::string OwnPath(const std::string& name) {
  const fs::path folder = PathForMedia(CurrentTestName());
  fs::create_directories(folder);
  return folder / name;
}

std::string Put(const std::string& path, const std::string& bytes) {
  fs::create_directories(fs::path(path).parent_path());
  std::ofstream(path, std::ios::binary) << bytes;
  return path;
}

bool WaitForFile(const std::string& path) {
  return Eventually([&] { return fs::exists(path); });
}

StandIn::StandIn(const std::string& name, std::vector<std::string> role) : path_(OwnPath(name)) {
  const std::string built = base::OwnModuleFolder().AsUTF8();
  const std::string ready = OwnPath(base::GenerateGUID());
  fs::copy_file(built + "/setupaid_stand_in", path_, fs::copy_options::skip_existing);
  role.insert(role.begin(), {"env", "LD_LIBRARY_PATH=" + built, path_, ready});
  child_ = ChildProcess::Start(role);
  if (!child_ || !WaitForFile(ready)) throw std::runtime_error(name + " doesn't start");
}

StandIn::~StandIn() {
  if (IsRunning()) kill(id(), SIGKILL);
  child_->Wait();
}

void StandIn::Stop() {
  kill(id(), SIGSTOP);
  waitpid(id(), nullptr, WUNTRACED);
}

int StandIn::WaitForExitCode() { return child_->Wait(kPatience) ? *child_->exit_code() : -1; }

}  // namespace test
