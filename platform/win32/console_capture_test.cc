#include "platform/win32/console_capture.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

std::string OutputOf(const std::vector<std::string>& arguments) {
  return ConsoleCapture::Launch(arguments).value().ReadToEnd();
}

TEST(ConsoleCapture, FeedsTheProgramAndTakesBothOfItsOutputs) {
  auto capture = ConsoleCapture::Launch({"sh", "-c", "cat; echo error >&2; echo last"});
  ASSERT_TRUE(capture);
  ASSERT_TRUE(base::WriteFully(capture->input.get(), "fed\n", 4));
  EXPECT_EQ(capture->ReadToEnd(), "fed\nerror\nlast\n");
  EXPECT_EQ(waitpid(capture->process->id(), nullptr, WNOHANG), -1) << "no zombie is left";

  EXPECT_EQ(OutputOf({"head", "-c", "300000", "/dev/zero"}), std::string(300000, '\0'));
  EXPECT_FALSE(ConsoleCapture::Launch({"/no/such/program"}));
}

TEST(ConsoleCapture, PassesOnNoOtherDescriptorAndNoBlockedSignal) {
  const base::ScopedFD inheritable(fcntl(STDERR_FILENO, F_DUPFD, 100));
  EXPECT_EQ(OutputOf({"ls", "/proc/self/fd"}), "0\n1\n2\n3\n") << "3 is the folder that it lists";

  sigset_t term, before;
  sigemptyset(&term);
  sigaddset(&term, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &term, &before);
  EXPECT_EQ(OutputOf({"grep", "SigBlk", "/proc/self/status"}), "SigBlk:\t0000000000000000\n");
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

}  // namespace
