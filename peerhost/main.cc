// The transfer service: one for each user, started by the player's host and ended
// when a host leaves.
#include <signal.h>

#include "peerhost/crash/crash_handler.h"
#include "peerhost/crash/crash_reporter.h"
#include "peerhost/include/service_names.h"
#include "peerhost/log_filter.h"
#include "peerhost/process/exit_signals.h"
#include "peerhost/process/main_loop.h"
#include "peerhost/process/service_state_file.h"
#include "peerhost/process/single_instance_guard.h"
#include "peerhost/service/transfer_handler.h"
#include "platform/base/logging.h"
#include "platform/base/path_service.h"

namespace {

void RunService() {
  MainLoop loop;
  const scoped_refptr<transfer::TransferHandler> handler = transfer::TransferHandler::Create();
  if (!handler || !handler->LoadNetworkCore()) return;
  handler->set_exit_callback(&PostExitTask);
  handler->Start();
  ServiceStateFile::Instance()->SetState(ServiceStateFile::kRunning);
  loop.Run();
  handler->Stop();
}

}  // namespace

// The service ends with 0 in any case, also when another service is running.
int main(int argc, char** argv) {
  if (IsCrashReporter(argc, argv)) return RunCrashReporter();

  signal(SIGPIPE, SIG_IGN);  // whoever reads the log may go
  const ExitSignals signals(&PostExitTask);
  SingleInstanceGuard guard(transfer::kTransferMutex, transfer::kMainFormMutex,
                            transfer::kDestroyMutex);
  if (!guard.Acquire()) return 0;

  logging::SetMinLogLevel(logging::LOG_FATAL);
  LogFilter::Instance();
  logging::SetLogMessageHandler(&HandleLogMessage);
  base::FilePath program_folder;
  base::PathService::Get(base::DIR_EXE, &program_folder);
  InstallCrashHandler(program_folder);
  RunService();
  return 0;
}
