#include "peerhost/crash/crash_reporter.h"

#include <unistd.h>

#include <cstdio>
#include <string_view>

#include "peerhost/crash/crash_capture.h"
#include "peerhost/crash/module_notice.h"

bool IsCrashReporter(int argc, char** argv) {
  return argc == 2 && std::string_view(argv[1]) == crash::kReporterArgument;
}

int RunCrashReporter() {
  // A limit on the size of files, or standard error without a reader, makes one step fail.
  signal(SIGXFSZ, SIG_IGN);
  signal(SIGPIPE, SIG_IGN);
  sigset_t none;  // the handler had blocked all
  sigemptyset(&none);
  pthread_sigmask(SIG_SETMASK, &none, nullptr);

  crash::CrashRecord record;
  if (std::fread(&record, sizeof(record), 1, stdin) != 1 || record.process != getppid()) return 1;
  record.program_folder[sizeof(record.program_folder) - 1] = 0;
  return crash::CrashCapture(record, &crash::NotifyCrashModule).Run() ? 0 : 1;
}
