// Holds the threads of another process still, with ptrace.
#pragma once

#include <sys/types.h>
#include <sys/user.h>

#include <vector>

namespace crash {

struct ThreadState {
  pid_t id;
  user_regs_struct registers;
};

// They go on when the object goes, or this process ends. One thread uses it.
class StoppedThreads {
 public:
  // All but the thread `except`. One that doesn't stop in time, since it hangs in the
  // kernel, is left out.
  StoppedThreads(pid_t process, pid_t except);
  StoppedThreads(const StoppedThreads&) = delete;
  StoppedThreads& operator=(const StoppedThreads&) = delete;
  ~StoppedThreads();

  const std::vector<ThreadState>& states() const { return states_; }
  // The system doesn't allow it, or another tracer has them.
  bool was_refused() const { return refused_ && states_.empty(); }

 private:
  bool Interrupt(pid_t thread);
  void AwaitStops(std::vector<pid_t> threads);

  std::vector<ThreadState> states_;
  bool refused_ = false;
};

}  // namespace crash
