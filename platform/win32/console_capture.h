// A console program whose input and output are pipes to us.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/files.h"
#include "platform/win32/child_process.h"

// One thread uses an object at a time.
struct ConsoleCapture {
  // As ChildProcess::Start; none when the program can't be started.
  static std::optional<ConsoleCapture> Launch(const std::vector<std::string>& arguments);

  // Closes the input, takes all the output, and reaps the program. There is no time limit.
  std::string ReadToEnd();

  std::unique_ptr<ChildProcess> process;
  base::ScopedFD input;   // to write to
  base::ScopedFD output;  // standard output and standard error, as they come
};
