// Turns a crash of the service into a report.
#pragma once

#include "platform/base/file_path.h"

// From now on SEGV, BUS, FPE, ILL and ABRT on any thread start the reporter and wait for
// it, 30 s at most. Then the process dies of that signal. Only the first fault is reported.
//
// Once, on the main thread. The program's main must serve crash_reporter.h.
void InstallCrashHandler(const base::FilePath& program_folder);
