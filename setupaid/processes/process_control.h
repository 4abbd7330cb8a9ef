// Finding processes by name, and ending them.
#pragma once

#include <sys/types.h>

#include <optional>
#include <string_view>

#include "setupaid/processes/wait_limit.h"

namespace setupaid {

// The first other process of that name, in any case; "a.exe" also finds "a".
std::optional<pid_t> FindProcess(std::wstring_view name);

// For the installer's thread.
class ProcessControl {
 public:
  // Kills the first match, and doesn't wait. True when there was one, even if it is beyond
  // our rights.
  bool KillProcess(std::wstring_view name);

  // Asks the player to quit, and kills it after the first wait, or at once when it has no
  // main window. Gives the status of the last wait.
  int QuitRunningPlayer(WaitLimit first_wait, WaitLimit second_wait);

 private:
  bool daemon_state_was_reset_ = false;
};

}  // namespace setupaid
