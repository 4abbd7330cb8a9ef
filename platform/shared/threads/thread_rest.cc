#include "platform/shared/include/thread_rest.h"

#include <linux/futex.h>
#include <signal.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <climits>
#include <mutex>

#include "platform/base/native_library.h"

namespace {

constexpr int64_t kNanosecondsPerSecond = 1'000'000'000;

// A signal handler reads these, so they are never freed: one whose time is over
// serves the next thread.
struct Rest {
  std::atomic<DWORD> thread{0};
  std::atomic<int64_t> deadline{0};
  // The futex that the thread sleeps on: it grows after each change of the two above.
  std::atomic<uint32_t> version{0};
  // Real-time signals queue up for a thread that blocks them: it gets only one.
  std::atomic<bool> signal_pending{false};
  Rest* next = nullptr;
};

std::atomic<Rest*> rests{nullptr};
std::mutex rests_mutex;  // among those who begin a rest

int64_t Now() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return now.tv_sec * kNanosecondsPerSecond + now.tv_nsec;
}

Rest* FindRest(DWORD thread) {
  Rest* rest = rests;
  while (rest && rest->thread != thread) rest = rest->next;
  return rest;
}

Rest* ClaimRest(DWORD thread) {
  if (Rest* own = FindRest(thread)) return own;
  Rest* rest = rests;
  while (rest && rest->deadline > Now()) rest = rest->next;
  if (!rest) {
    rest = new Rest{.next = rests};
    rests = rest;
  }
  rest->thread = thread;
  rest->signal_pending = false;
  return rest;
}

void SetDeadline(Rest* rest, int64_t deadline) {
  rest->deadline = deadline;
  ++rest->version;
  syscall(SYS_futex, &rest->version, FUTEX_WAKE_PRIVATE, INT_MAX);
}

void SleepUntilDeadline(int) {
  const int interrupted_errno = errno;
  const DWORD self = gettid();
  while (Rest* rest = FindRest(self)) {
    rest->signal_pending = false;
    const uint32_t version = rest->version;
    const int64_t left = rest->deadline - Now();
    if (left <= 0 || rest->thread != self) break;
    const timespec wait{left / kNanosecondsPerSecond, left % kNanosecondsPerSecond};
    syscall(SYS_futex, &rest->version, FUTEX_WAIT_PRIVATE, version, &wait);
  }
  errno = interrupted_errno;
}

// Takes a real-time signal that nobody handles; 0 when there is none. Programs count
// theirs from the lowest, and debugging tools keep the very highest.
int InstallHandler() {
  for (int number = SIGRTMAX - 1; number >= SIGRTMIN; --number) {
    struct sigaction action {};
    if (sigaction(number, nullptr, &action) != 0 || action.sa_handler != SIG_DFL) continue;
    action.sa_handler = &SleepUntilDeadline;
    action.sa_flags = SA_RESTART;
    sigemptyset(&action.sa_mask);
    if (sigaction(number, &action, nullptr) == 0) return number;
  }
  return 0;
}

}  // namespace

ZENMO_EXPORT BOOL RestThread(DWORD thread, DWORD milliseconds) {
  static const int signal = InstallHandler();
  if (signal == 0 || tgkill(getpid(), thread, 0) != 0) return FALSE;
  Rest* rest;
  {
    std::lock_guard hold(rests_mutex);
    rest = ClaimRest(thread);
    SetDeadline(rest, Now() + int64_t{milliseconds} * 1'000'000);
    if (rest->signal_pending.exchange(true)) return TRUE;
  }
  // Outside the lock: the thread may be the caller.
  if (tgkill(getpid(), thread, signal) == 0) return TRUE;
  rest->signal_pending = false;
  return FALSE;
}

ZENMO_EXPORT void WakeThread(DWORD thread) {
  Rest* rest = FindRest(thread);
  if (!rest) return;
  rest->signal_pending = false;
  SetDeadline(rest, 0);
}
