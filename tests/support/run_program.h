// Another program, run to its end without a shell.
#pragma once

#include <string>
#include <vector>

#include "platform/win32/child_process.h"

namespace test {

// The exit code, or -1 when it can't be started.
inline int RunProgram(const std::vector<std::string>& arguments) {
  const auto child = ChildProcess::Start(arguments);
  return child && child->Wait() ? *child->exit_code() : -1;
}

}  // namespace test
