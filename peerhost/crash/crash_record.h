// What the crash handler hands to the reporter.
#pragma once

#include <limits.h>
#include <signal.h>
#include <sys/ucontext.h>

#include <cstdint>

namespace crash {

// The one argument with which the service's program is the reporter.
inline constexpr char kReporterArgument[] = "--report-crash";

// It arrives on the reporter's standard input, as its bytes: both ends are one program.
struct CrashRecord {
  // Known from the start.
  char program_folder[PATH_MAX];  // UTF-8; where faultmail lies
  uint16_t version_word;          // the fourth part of the program's version

  // Of the fault.
  pid_t process;
  pid_t thread;
  siginfo_t signal;
  gregset_t registers;
  uint64_t thread_pointer;
};

}  // namespace crash
