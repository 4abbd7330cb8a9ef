#include "nettrans/commands/command_sender.h"

#include <algorithm>
#include <utility>

#include "nettrans/diagnostics/diagnostics.h"

namespace zenmo_network::detail {
namespace {

using zenmo::NetworkError;

constexpr int32_t kExplicitAddress = 0x7FFFFFFF;  // in place of a filter id

}  // namespace

NetworkError CommandSender::SendCommandAndWait(int32_t filter_id, int32_t command_id, Bytes data,
                                               void* reply, int32_t* reply_length,
                                               int32_t timeout_ms) {
  const int32_t capacity = reply && reply_length ? std::max(*reply_length, 0) : 0;
  if (reply_length) *reply_length = 0;
  if (!engine_->IsRunning()) return NetworkError::kNotRunning;
  const auto package = NewPackage(filter_id, command_id, data, serials_->Next(),
                                  command_id == 125 ? 3000 : timeout_ms);
  package->replyBuffer = {static_cast<uint8_t*>(reply), static_cast<size_t>(capacity)};
  PlanAllAttempts(package.get());
  diagnostics_->CountCommand(*package);
  const NetworkError result = engine_->EnqueueAndWait(package);
  if (reply_length) *reply_length = package->replyLength;
  return result;
}

NetworkError CommandSender::SendCommand(int32_t filter_id, int32_t command_id, uint64_t serial,
                                        Bytes data, int32_t timeout_ms,
                                        CommandCompletion completion) {
  if (!engine_->IsRunning()) return NetworkError::kNotRunning;
  const auto package = NewPackage(filter_id, command_id, data, serial, timeout_ms);
  package->KeepData();
  package->audience = CommandPackage::kCompletion;
  package->serialResultFn = std::move(completion);
  PlanAllAttempts(package.get());
  diagnostics_->CountCommand(*package);
  return engine_->Enqueue(package) ? NetworkError::kOk : NetworkError::kNotRunning;
}

NetworkError CommandSender::SendCommandWithSerial(int32_t filter_id, int32_t command_id, Bytes data,
                                                  uint64_t serial, int32_t timeout_ms,
                                                  int32_t attempt_index) {
  const std::vector<CommandAttempt> plan =
      planner_->BuildAttemptPlan(filter_id, command_id, static_cast<int32_t>(data.size()));
  return SendOnce(
      NewPackage(filter_id, command_id, data, serial, timeout_ms),
      plan.empty() ? nullptr : &plan[static_cast<uint32_t>(attempt_index) % plan.size()]);
}

NetworkError CommandSender::SendCommandToAddress(zenmo::SocketAddress address, int32_t command_id,
                                                 Bytes data, uint64_t serial, int32_t timeout_ms) {
  if (!engine_->IsRunning()) return NetworkError::kNotRunning;
  if (command_id == 0) {
    return poster_->Post(0, address, data, true) ? NetworkError::kOk : NetworkError::kSendFailed;
  }
  const CommandAttempt attempt =
      planner_->PlanForAddress(address, command_id, static_cast<int32_t>(data.size()));
  const auto package = NewPackage(kExplicitAddress, command_id, data, serial, timeout_ms);
  package->commandTag = 0;
  return SendOnce(package, &attempt);
}

std::shared_ptr<CommandPackage> CommandSender::NewPackage(int32_t filter_id, int32_t command_id,
                                                          Bytes data, uint64_t serial,
                                                          int32_t timeout_ms) const {
  auto package = std::make_shared<CommandPackage>();
  package->filterID = filter_id;
  package->commandID = command_id;
  package->commandTag = static_cast<uint16_t>(command_id);
  package->data = data;
  package->serial = serial;
  package->timeoutMs = timeout_ms;
  return package;
}

void CommandSender::PlanAllAttempts(CommandPackage* package) const {
  for (CommandAttempt& attempt : planner_->BuildAttemptPlan(
           package->filterID, package->commandID, static_cast<int32_t>(package->data.size()))) {
    package->plan.Append(std::move(attempt));
  }
}

NetworkError CommandSender::SendOnce(std::shared_ptr<CommandPackage> package,
                                     const CommandAttempt* attempt) {
  package->KeepData();
  package->audience = CommandPackage::kNobody;
  if (attempt) {
    if (package->timeoutMs == -1) package->timeoutMs = attempt->timeoutMs;
    package->plan.Append(*attempt);
  }
  return engine_->Enqueue(std::move(package)) ? NetworkError::kOk : NetworkError::kNotRunning;
}

}  // namespace zenmo_network::detail
