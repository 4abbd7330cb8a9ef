#include "peerhost/commands/downloads/task_details.h"

#include "peerhost/records/transfers/task_records_json.h"

namespace transfer {

void TaskDetails::Init() {
  if (const auto& subscribe = session().service().subscribe_to_tasks) task_events_ = subscribe();
  UpdateDownloadInfos();
}

void TaskDetails::Stop() {
  timer_.Stop();
  task_events_.reset();
}

void TaskDetails::ObserveTaskDetail(const Request& request) {
  const auto hash = request.Hash();
  if (!hash) return;
  ++observed_[*hash];
  SendTaskDetail(*hash);
}

void TaskDetails::UnobserveTaskDetail(const Request& request) {
  const auto hash = request.Hash();
  if (!hash) return;
  const auto found = observed_.find(*hash);
  if (found != observed_.end() && --found->second == 0) observed_.erase(found);
}

void TaskDetails::OnDownloadFileDetailCallback(const zenmo_p2p::TaskState& state) {
  SendTaskInfo(state.hash);
  session().SendTransportDownDetail(state.hash, /*found=*/true, state);
}

void TaskDetails::UpdateDownloadInfos() {
  timer_.StartOnce(FROM_HERE, kReportPeriod, [this] { UpdateDownloadInfos(); });
  for (const auto& [hash, count] : observed_) SendTaskDetail(hash);
}

void TaskDetails::SendTaskInfo(const base::MD5Digest& hash) {
  if (!p2p().IsReady()) return;
  const int32_t task = p2p().FindTaskByHash(hash);
  zenmo_p2p::TaskState state;
  if (task == IP2P::kNoTask || !p2p().GetTaskState(task, &state)) return;
  base::DictionaryValue message = NewMessage(TC::kTaskInfo);
  WriteTaskInfo(state, &message);
  session().SendTransportControl(std::move(message));
}

void TaskDetails::SendTaskDetail(const base::MD5Digest& hash) {
  const int32_t task = p2p().FindTaskByHash(hash);
  zenmo_p2p::TaskState state;
  const bool found = task > 0 && p2p().GetTaskState(task, &state);
  session().SendTransportDownDetail(hash, found, state);
}

}  // namespace transfer
