// The heap may be broken or locked at a fault. So all that CrashFilter calls is safe inside a
// signal handler: no allocation, lock, log or unwinding.
#include "peerhost/crash/crash_handler.h"

#include <poll.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>

#include "peerhost/crash/crash_record.h"
#include "platform/base/files.h"
#include "platform/base/signal_stack.h"
#include "platform/win32/file_version.h"

namespace {

constexpr int kFatalSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
constexpr char kOwnProgram[] = "/proc/self/exe";
constexpr int64_t kReportLimitMs = 30'000;

crash::CrashRecord record;
std::atomic_flag handled;

int64_t NowMs() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return now.tv_sec * 1000 + now.tv_nsec / 1'000'000;
}

bool MakePipe(int ends[2]) {
  if (pipe(ends) == 0) return true;
  // A process that has run out of descriptors is likely to crash.
  close(STDIN_FILENO);
  close(STDOUT_FILENO);
  return pipe(ends) == 0;
}

// In the child of _Fork. The reporter must hold neither the service's locks nor its sockets.
[[noreturn]] void BecomeReporter(const int pipe_ends[2]) {
  // Direct calls: a sanitizer's wrappers would take locks that no thread here will release.
  syscall(SYS_close, pipe_ends[1]);
  syscall(SYS_dup2, pipe_ends[0], STDIN_FILENO);
  syscall(SYS_close_range, STDERR_FILENO + 1, ~0u, 0);
  const char* const arguments[] = {"peerhost", crash::kReporterArgument, nullptr};
  execve(kOwnProgram, const_cast<char**>(arguments), environ);
  for (;;) syscall(SYS_exit_group, 127);
}

void RunReporter() {
  int pipe_ends[2];
  if (!MakePipe(pipe_ends)) return;
  const pid_t reporter = _Fork();
  if (reporter < 0) return;
  if (reporter == 0) BecomeReporter(pipe_ends);

  // The reporter begins with the record, so it is allowed to look by then.
  prctl(PR_SET_PTRACER, reporter);
  base::WriteFully(pipe_ends[1], &record, sizeof(record));
  close(pipe_ends[1]);
  const int64_t deadline = NowMs() + kReportLimitMs;
  while (waitpid(reporter, nullptr, WNOHANG) == 0) {
    if (NowMs() >= deadline) {
      kill(reporter, SIGKILL);
      return;
    }
    poll(nullptr, 0, 2);
  }
}

[[noreturn]] void DieOf(int number) {
  prctl(PR_SET_DUMPABLE, 0);  // no second core file
  signal(number, SIG_DFL);
  sigset_t only_this;
  sigemptyset(&only_this);
  sigaddset(&only_this, number);
  pthread_sigmask(SIG_UNBLOCK, &only_this, nullptr);
  raise(number);
  _exit(128 + number);  // the first process of a container survives its own signals
}

void CrashFilter(int number, siginfo_t* info, void* context) {
  // A second thread must not end the process in the middle of the first one's report.
  if (handled.test_and_set()) {
    for (;;) pause();
  }
  record.process = getpid();
  record.thread = gettid();
  record.signal = *info;
  std::ranges::copy(static_cast<ucontext_t*>(context)->uc_mcontext.gregs, record.registers);
  record.thread_pointer = reinterpret_cast<uint64_t>(__builtin_thread_pointer());
  RunReporter();
  DieOf(number);
}

}  // namespace

void InstallCrashHandler(const base::FilePath& program_folder) {
  program_folder.AsUTF8().copy(record.program_folder, sizeof(record.program_folder) - 1);
  record.version_word =
      GetFileVersion(base::FilePath::FromUTF8(kOwnProgram)).value_or(FileVersion()).fields[3];

  // Never destroyed: a fault may come while the process ends.
  [[maybe_unused]] static const auto* volatile const main_stack = new base::SignalStack;
  struct sigaction action = {};
  action.sa_sigaction = &CrashFilter;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  // With all signals blocked, a fault of the handler itself ends the process.
  sigfillset(&action.sa_mask);
  for (int number : kFatalSignals) sigaction(number, &action, nullptr);
}
