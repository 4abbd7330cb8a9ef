#include "platform/win32/child_process.h"

#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>
#include <mutex>

namespace {

// The exit code, or none while the child runs.
std::optional<int> Reap(const base::ScopedFD& pidfd) {
  siginfo_t info = {};
  if (waitid(P_PIDFD, pidfd.get(), &info, WEXITED | WNOHANG) != 0) return -1;
  if (info.si_pid == 0) return std::nullopt;
  return info.si_code == CLD_EXITED ? info.si_status : 128 + info.si_status;
}

// Children that have outlived their objects.
std::mutex abandoned_mutex;
std::vector<base::ScopedFD> abandoned;

void ReapAbandoned() {
  std::lock_guard hold(abandoned_mutex);
  std::erase_if(abandoned, [](const base::ScopedFD& pidfd) { return Reap(pidfd).has_value(); });
}

// These give 0, or the number of the error.
int Redirect(ChildProcess::Console console, posix_spawn_file_actions_t* actions) {
  int error = posix_spawn_file_actions_adddup2(actions, console.input, STDIN_FILENO);
  if (error == 0) error = posix_spawn_file_actions_adddup2(actions, console.output, STDOUT_FILENO);
  if (error == 0) error = posix_spawn_file_actions_adddup2(actions, console.output, STDERR_FILENO);
  return error;
}

int Spawn(const std::vector<std::string>& arguments, std::optional<ChildProcess::Console> console,
          pid_t* id) {
  if (arguments.empty()) return ENOENT;
  std::vector<char*> argv;
  for (const std::string& argument : arguments) argv.push_back(const_cast<char*>(argument.c_str()));
  argv.push_back(nullptr);

  sigset_t none;
  sigemptyset(&none);
  // sigfillset leaves out the C library's own signals, which the child would then ignore.
  sigset_t all;
  std::memset(&all, 0xFF, sizeof(all));
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  posix_spawnattr_setsigmask(&attributes, &none);
  posix_spawnattr_setsigdefault(&attributes, &all);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  int error = console ? Redirect(*console, &actions) : 0;
  if (error == 0) error = posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
  if (error == 0) error = posix_spawnp(id, argv[0], &actions, &attributes, argv.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  posix_spawnattr_destroy(&attributes);
  return error;
}

}  // namespace

std::unique_ptr<ChildProcess> ChildProcess::Start(const std::vector<std::string>& arguments,
                                                  std::optional<Console> console) {
  ReapAbandoned();
  pid_t id;
  int error = Spawn(arguments, console, &id);
  if (error == 0) {
    base::ScopedFD pidfd(static_cast<int>(syscall(SYS_pidfd_open, id, 0)));
    // ESRCH: it has ended, and has been reaped already.
    if (pidfd.is_valid() || errno == ESRCH) {
      return std::unique_ptr<ChildProcess>(new ChildProcess(id, std::move(pidfd)));
    }
    error = errno;
    kill(id, SIGKILL);
    waitpid(id, nullptr, 0);
  }
  errno = error;
  return nullptr;
}

ChildProcess::~ChildProcess() {
  if (Wait(base::TimeDelta())) return;
  std::lock_guard hold(abandoned_mutex);
  abandoned.push_back(std::move(pidfd_));
}

bool ChildProcess::Wait(std::optional<base::TimeDelta> limit) {
  const base::TimeTicks start = base::TimeTicks::Now();
  while (!exit_code_ && !(exit_code_ = Reap(pidfd_))) {
    int64_t timeout_ms = -1;
    if (limit) {
      const base::TimeDelta left = *limit - (base::TimeTicks::Now() - start);
      if (left <= base::TimeDelta()) return false;
      timeout_ms = std::min<int64_t>(left.InMilliseconds() + 1, INT_MAX);
    }
    pollfd end = {.fd = pidfd_.get(), .events = POLLIN, .revents = 0};
    poll(&end, 1, static_cast<int>(timeout_ms));
  }
  return true;
}
