#include "peerhost/commands/downloads/task_commands.h"

namespace transfer {

void TaskCommands::Stop() {
  if (stop_tasks_on_close_ && core().p2p) p2p().StopAllTasks();
}

void TaskCommands::ReportTaskFlagA(const Request& request) {
  ReportTaskFlag(request, &IP2P::GetTaskFlagA);
}

void TaskCommands::ReportTaskFlagB(const Request& request) {
  ReportTaskFlag(request, &IP2P::GetTaskFlagB);
}

void TaskCommands::ReportTaskFlag(const Request& request,
                                  bool (IP2P::*get)(int32_t, int32_t*, bool*)) {
  const auto hash = request.Hash();
  OptionalMessage reply = MakeReply(request);
  if (!hash || !reply) return;
  int32_t flag = 0;
  bool enabled = false;
  reply->SetBoolean("exists", (p2p().*get)(p2p().FindTaskByHash(*hash), &flag, &enabled));
  reply->SetInteger("flag", flag);
  reply->SetBoolean("enabled", enabled);
  session().SendTransportControl(std::move(reply));
}

void TaskCommands::ReportTaskDownloadedKB(const Request& request) {
  const auto hash = request.Hash();
  OptionalMessage reply = MakeReply(request);
  if (!hash || !reply) return;
  zenmo_p2p::TaskDownloadVolume volume{.marker = 255};
  p2p().GetTaskDownloadedKB(p2p().FindTaskByHash(*hash), &volume);
  reply->SetInteger("downKBCdn", volume.downKBCdn);
  reply->SetInteger("downKBP2p", volume.downKBP2p);
  session().SendTransportControl(std::move(reply));
}

void TaskCommands::SetNextPlaying(const Request& request) {
  const auto hash = request.Hash();
  p2p().SetNextPlayingTask(hash ? p2p().FindTaskByHash(*hash) : IP2P::kNoTask,
                           request.Boolean("nextPlaying", true));
}

void TaskCommands::SetLowMode(const Request& request) {
  const bool low = request.Boolean("low");
  if (const auto& set_low_mode = session().service().set_low_mode) {
    set_low_mode(low);
  } else {
    p2p().SetLowMode(low);
  }
}

void TaskCommands::SetSleep(const Request& request) { p2p().SetSleep(request.Boolean("sleep")); }

void TaskCommands::SetTransferMode(const Request& request) {
  const int mode = request.Integer("mode");
  p2p().SetMode(mode == 1 || mode == 2 ? mode : 0);
}

void TaskCommands::SetStopTasksOnClose(const Request& request) {
  stop_tasks_on_close_ = request.Boolean("stop");
}

}  // namespace transfer
