// The transfer service: one for each user, started by the player's host and ended
// when a host leaves. With the setting STAY_RESIDENT it stays, and shares the user's songs.
#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <cstdio>

#include "peerhost/crash/crash_handler.h"
#include "peerhost/crash/crash_reporter.h"
#include "peerhost/include/service_names.h"
#include "peerhost/process/exit_signals.h"
#include "peerhost/process/main_loop.h"
#include "peerhost/process/service_state_file.h"
#include "peerhost/process/single_instance_guard.h"
#include "peerhost/service/transfer_handler.h"
#include "platform/base/logging.h"
#include "platform/base/path_service.h"
#include "platform/base/settings.h"

namespace {

// Else the next files that are opened would take their numbers, and the log would go there.
void OpenMissingStandardDescriptors() {
  int descriptor;
  do {
    descriptor = open("/dev/null", O_RDWR);  // the lowest number that is free
  } while (descriptor >= 0 && descriptor <= STDERR_FILENO);
  if (descriptor >= 0) close(descriptor);
}

void RunService() {
  MainLoop loop;
  const scoped_refptr<transfer::TransferHandler> handler = transfer::TransferHandler::Create();
  if (!handler || !handler->LoadNetworkCore()) return;
  if (base::GetSetting("STAY_RESIDENT", "0") != "1") handler->set_exit_callback(&PostExitTask);
  if (!handler->Start()) return;
  ServiceStateFile::Instance()->SetState(ServiceStateFile::kRunning);
  loop.Run();
  handler->Stop();
}

}  // namespace

// The service ends with 0, also when another one is running; with 1 when it has no
// runtime folder.
int main(int argc, char** argv) {
  OpenMissingStandardDescriptors();
  if (IsCrashReporter(argc, argv)) return RunCrashReporter();

  signal(SIGPIPE, SIG_IGN);  // whoever reads the log may go
  if (base::FilePath folder; !base::PathService::Get(base::DIR_RUNTIME, &folder)) {
    fputs("peerhost: no host could reach it: there is no private folder in XDG_RUNTIME_DIR\n",
          stderr);
    return 1;
  }
  const ExitSignals signals(&PostExitTask);
  SingleInstanceGuard guard(transfer::kTransferMutex, transfer::kMainFormMutex,
                            transfer::kDestroyMutex);
  if (!guard.Acquire()) return 0;

  logging::SetMinLogLevel(logging::LOG_FATAL);
  base::FilePath program_folder;
  base::PathService::Get(base::DIR_EXE, &program_folder);
  InstallCrashHandler(program_folder);
  RunService();
  return 0;
}
