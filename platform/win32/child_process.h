// Starting another program, and waiting for its end.
#pragma once

#include <sys/types.h>

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/files.h"
#include "platform/base/time.h"

// No shell sees the arguments. The child gets our environment, working folder and three
// standard descriptors, but no other descriptor and no blocked or ignored signal.
//
// One thread uses an object at a time.
class ChildProcess {
 public:
  // Descriptors that the child gets in place of our standard ones.
  struct Console {
    int input;
    int output;  // also its standard error
  };

  // arguments[0] names the program; a name without "/" is searched in PATH. Null, with
  // the reason in errno, when it can't be started.
  static std::unique_ptr<ChildProcess> Start(const std::vector<std::string>& arguments,
                                             std::optional<Console> console = std::nullopt);

  // A child that still runs is left running. A later Start reaps it once it has ended.
  ~ChildProcess();

  pid_t id() const { return id_; }

  // True once the child has ended. Without a limit it waits for as long as that takes.
  bool Wait(std::optional<base::TimeDelta> limit = std::nullopt);

  // None until a Wait has said true. 128 plus the signal for a child that a signal has
  // ended, and -1 when other code of this process has reaped it first.
  std::optional<int> exit_code() const { return exit_code_; }

 private:
  ChildProcess(pid_t id, base::ScopedFD pidfd) : id_(id), pidfd_(std::move(pidfd)) {}

  const pid_t id_;
  base::ScopedFD pidfd_;
  std::optional<int> exit_code_;
};
