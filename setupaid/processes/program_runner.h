// The programs that the installer's script runs.
#pragma once

#include <map>
#include <memory>
#include <string_view>
#include <vector>

#include "platform/win32/child_process.h"
#include "setupaid/processes/wait_limit.h"

namespace setupaid {

// A command is split at blanks outside double quotes, and \" is a quote. A program that
// outlasts its wait, or this object, is left running. For the installer's thread.
class ProgramRunner {
 public:
  struct Outcome {
    int status;
    int exit_code = -1;
  };

  Outcome RunHidden(std::wstring_view command, WaitLimit limit);

  // A handle for WaitAndClose, or 0.
  int Start(std::wstring_view command);
  Outcome WaitAndClose(int handle, WaitLimit limit);

  // Leaves no zombies. Exit codes are kept for WaitAndClose.
  void CollectEnded();

 private:
  Outcome Finish(std::unique_ptr<ChildProcess> child, WaitLimit limit);

  int last_handle_ = 0;
  std::map<int, std::unique_ptr<ChildProcess>> open_;
  std::vector<std::unique_ptr<ChildProcess>> left_running_;
};

}  // namespace setupaid
