/*
 * Stops the threads of a process with ptrace, all but one, and keeps their registers until the
 * destructor lets them go. The constructor goes in rounds: it lists the threads, seizes and
 * interrupts the new ones, and waits for them before it lists again. Linux ties ptrace to the
 * calling thread, so one thread must create and destroy the object.
 */
#include "peerhost/crash/stopped_threads.h"

#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <set>
#include <string>

#include "platform/base/files.h"
#include "platform/base/numbers.h"

namespace crash {
namespace {

constexpr base::TimeDelta kStopLimit = base::TimeDelta::FromSeconds(5);

std::vector<pid_t> ListThreads(pid_t process) {
  base::FileEnumerator tasks(base::FilePath(L"/proc/" + std::to_wstring(process) + L"/task"), false,
                             base::FileEnumerator::DIRECTORIES);
  std::vector<pid_t> threads;
  for (base::FilePath task; !(task = tasks.Next()).empty();) {
    pid_t id;
    if (base::StringToInt(task.BaseName().value(), &id)) threads.push_back(id);
  }
  return threads;
}

}  // namespace

StoppedThreads::StoppedThreads(pid_t process, pid_t except) {
  // A thread may start another before it stops, so the list is read until nothing is new.
  for (std::set<pid_t> seen = {except};;) {
    std::vector<pid_t> stopping;
    for (pid_t thread : ListThreads(process)) {
      // Each id is tried once, even when it was refused, so the rounds come to an end.
      if (seen.insert(thread).second && Interrupt(thread)) stopping.push_back(thread);
    }
    if (stopping.empty()) break;
    AwaitStops(std::move(stopping));
  }
  std::ranges::sort(states_, {}, &ThreadState::id);
}

StoppedThreads::~StoppedThreads() {
  // A thread that was stopped on its way into a fault runs into it again.
  for (const ThreadState& thread : states_) ptrace(PTRACE_DETACH, thread.id, nullptr, nullptr);
}

bool StoppedThreads::Interrupt(pid_t thread) {
  if (ptrace(PTRACE_SEIZE, thread, nullptr, nullptr) != 0) {
    // ESRCH means that the thread ended after it was listed, which is no refusal.
    if (errno != ESRCH) refused_ = true;
    return false;
  }
  // Seizing alone leaves the thread running.
  return ptrace(PTRACE_INTERRUPT, thread, nullptr, nullptr) == 0;
}

void StoppedThreads::AwaitStops(std::vector<pid_t> threads) {
  const auto has_stopped_or_ended = [this](pid_t thread) {
    // 0 means that nothing has happened yet. __WALL also covers threads, which clone may create
    // without SIGCHLD.
    if (waitpid(thread, nullptr, __WALL | WNOHANG) == 0) return false;
    user_regs_struct registers;
    // Fails for a thread that has ended, which then leaves the waiting list without a state.
    if (ptrace(PTRACE_GETREGS, thread, nullptr, &registers) == 0) {
      states_.push_back({thread, registers});
    }
    return true;
  };
  const base::TimeTicks deadline = base::TimeTicks::Now() + kStopLimit;
  for (;;) {
    std::erase_if(threads, has_stopped_or_ended);
    // Threads that haven't stopped by the deadline are missing from states_.
    if (threads.empty() || base::TimeTicks::Now() > deadline) return;
    usleep(1000);
  }
}

}  // namespace crash
