// All that the library remembers between two calls. For the installer's thread.
#pragma once

#include "setupaid/frame/installer_stack.h"
#include "setupaid/network/reports.h"
#include "setupaid/network/worker_threads.h"
#include "setupaid/processes/process_control.h"
#include "setupaid/processes/program_runner.h"

namespace setupaid {

struct Plugin {
  // For the start of an export. The unload message and the end of the process destroy it,
  // which waits for the workers.
  static Plugin& Enter();

  // Takes the installer's stack and asks for the unload message. Only the first call counts.
  void Initialize(int string_size, StackEntry** stack_top, const ExtraParameters* extra);

  bool initialized = false;
  InstallerStack stack;
  ProcessControl processes;
  ProgramRunner programs;
  WorkerThreads workers;
  Reports reports{&workers};
};

}  // namespace setupaid
