#include "platform/win32/child_process.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>

#include "tests/support/media.h"

namespace {

std::optional<int> RunToEnd(const std::vector<std::string>& arguments) {
  const auto child = ChildProcess::Start(arguments);
  return child && child->Wait() ? child->exit_code() : std::nullopt;
}

TEST(ChildProcess, TellsHowTheProgramEnded) {
  EXPECT_EQ(RunToEnd({"sh", "-c", "exit 7"}), 7);
  EXPECT_EQ(RunToEnd({"/bin/sh", "-c", "kill -KILL $$"}), 128 + SIGKILL);
}

TEST(ChildProcess, TellsWhyAProgramDoesNotStart) {
  EXPECT_FALSE(ChildProcess::Start({"/no/such/program"}));
  EXPECT_EQ(errno, ENOENT);
  EXPECT_FALSE(ChildProcess::Start({test::WriteFile("plain.txt", "true\n")}));
  EXPECT_EQ(errno, EACCES);
  EXPECT_FALSE(ChildProcess::Start({}));
}

TEST(ChildProcess, HandsArgumentsOverAsTheyAre) {
  const std::string path = test::PathForMedia("a \"b\";$c");
  EXPECT_EQ(RunToEnd({"touch", path}), 0);
  EXPECT_TRUE(base::PathExists(base::FilePath::FromUTF8(path)));
}

TEST(ChildProcess, GivesUpWaitingAndReapsTheChildLater) {
  auto child = ChildProcess::Start({"sleep", "100"});
  ASSERT_TRUE(child);
  EXPECT_FALSE(child->Wait(base::TimeDelta::FromMilliseconds(20)));
  EXPECT_EQ(child->exit_code(), std::nullopt);
  const pid_t id = child->id();
  child.reset();

  ASSERT_EQ(kill(id, SIGKILL), 0);
  siginfo_t info;
  ASSERT_EQ(waitid(P_PID, id, &info, WEXITED | WNOWAIT), 0);
  RunToEnd({"true"});
  EXPECT_EQ(waitpid(id, nullptr, WNOHANG), -1) << "no zombie is left";
}

TEST(ChildProcess, PassesOnNoDescriptorAndNoStateOfSignals) {
  const base::ScopedFD inheritable(fcntl(STDERR_FILENO, F_DUPFD, 100));
  EXPECT_EQ(RunToEnd({"test", "-e", "/proc/self/fd/" + std::to_string(inheritable.get())}), 1);

  sigset_t term, before;
  sigemptyset(&term);
  sigaddset(&term, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &term, &before);
  const sighandler_t on_pipe = signal(SIGPIPE, SIG_IGN);
  EXPECT_EQ(RunToEnd({"grep", "-E", "^Sig(Blk|Ign):.*[1-9a-f]", "/proc/self/status"}), 1);
  signal(SIGPIPE, on_pipe);
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

}  // namespace
