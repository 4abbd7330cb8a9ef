// The processes that run on this machine, whoever has started them. From any thread.
#pragma once

#include <sys/types.h>

#include <optional>
#include <string>
#include <vector>

#include "platform/base/files.h"
#include "platform/base/time.h"

struct ProcessEntry {
  pid_t id;
  // The file name of its program or, where that is closed to us, of its first argument.
  std::wstring name;
};

// By rising id, without zombies and the kernel's threads.
std::vector<ProcessEntry> TakeProcessSnapshot();

// Stands for one process, even when another gets its id later.
class Process {
 public:
  // None when there is no such process.
  static std::optional<Process> Open(pid_t id);

  // True once it has ended. Without a limit it waits for as long as that takes.
  bool Wait(std::optional<base::TimeDelta> limit) const;
  // Kills it, and doesn't wait. False when we may not, or it has gone.
  bool Terminate() const;

 private:
  explicit Process(base::ScopedFD pidfd) : pidfd_(std::move(pidfd)) {}

  base::ScopedFD pidfd_;
};

// Kills this user's processes whose program file is that very path, also where an update has
// replaced the file since. The path is absolute and free of links. It doesn't wait for them.
void KillProcesses(const base::FilePath& program);
