/*
 * Runs the current test again in a child process and gathers the statuses a network reports. The
 * child gets its argument through the environment and a filter that leaves only the same test, so
 * one test body serves both sides and asks ChildArgument which it is. An empty argument still
 * marks a child. Statuses are added by the callback and copied out by WaitFor, both under one
 * mutex.
 */
#include "tests/nettrans/upkeep/own_process.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/win32/child_process.h"

namespace nettrans_testing {

void RunAsChild(const std::string& argument, std::string program) {
  if (program.empty()) program = std::filesystem::read_symlink("/proc/self/exe");
  const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
  const auto child = ChildProcess::Start(
      {"env", "TEST_CHILD_ARGUMENT=" + argument, program, "--gtest_brief=1",
       std::string("--gtest_filter=") + test.test_suite_name() + '.' + test.name()});
  ASSERT_TRUE(child);
  child->Wait();
  EXPECT_EQ(child->exit_code(), 0) << "in the child with \"" << argument << '"';
}

std::optional<std::string> ChildArgument() {
  const char* argument = getenv("TEST_CHILD_ARGUMENT");
  return argument ? std::optional<std::string>(argument) : std::nullopt;
}

void Statuses::ListenTo(INetwork* network) {
  network->SetStatusChangedCallback(
      [](void* context, int32_t status) {
        Statuses& self = *static_cast<Statuses*>(context);
        std::lock_guard hold(self.mutex_);
        self.told_.push_back(status);
      },
      this);
}

std::vector<int32_t> Statuses::WaitFor(size_t count) {
  std::vector<int32_t> told;
  WaitUntil([&] {
    std::lock_guard hold(mutex_);
    told = told_;
    return told.size() >= count;
  });
  return told;
}

}  // namespace nettrans_testing
