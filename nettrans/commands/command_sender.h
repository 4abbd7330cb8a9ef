// Makes the commands that the engine carries: each with its payload, its attempts
// and its way to tell the end.
#pragma once

#include <memory>
#include <span>

#include "nettrans/commands/command_engine.h"
#include "nettrans/commands/command_planner.h"
#include "nettrans/commands/command_poster.h"
#include "nettrans/commands/serial_source.h"

namespace zenmo_network::detail {

// From any thread. INetwork tells what the operations do; all are kNotRunning
// unless the engine runs.
class CommandSender {
 public:
  using Bytes = std::span<const uint8_t>;

  CommandSender(CommandEngine* engine, const CommandPlanner* planner, CommandPoster* poster,
                SerialSource* serials, Diagnostics* diagnostics)
      : engine_(engine),
        planner_(planner),
        poster_(poster),
        serials_(serials),
        diagnostics_(diagnostics) {}

  zenmo::NetworkError SendCommandAndWait(int32_t filter_id, int32_t command_id, Bytes data,
                                         void* reply, int32_t* reply_length, int32_t timeout_ms);
  zenmo::NetworkError SendCommand(int32_t filter_id, int32_t command_id, uint64_t serial,
                                  Bytes data, int32_t timeout_ms, CommandCompletion completion);
  zenmo::NetworkError SendCommandWithSerial(int32_t filter_id, int32_t command_id, Bytes data,
                                            uint64_t serial, int32_t timeout_ms,
                                            int32_t attempt_index);
  zenmo::NetworkError SendCommandToAddress(zenmo::SocketAddress address, int32_t command_id,
                                           Bytes data, uint64_t serial, int32_t timeout_ms);

 private:
  std::shared_ptr<CommandPackage> NewPackage(int32_t filter_id, int32_t command_id, Bytes data,
                                             uint64_t serial, int32_t timeout_ms) const;
  void PlanAllAttempts(CommandPackage* package) const;
  // Without an attempt the package ends at once.
  zenmo::NetworkError SendOnce(std::shared_ptr<CommandPackage> package,
                               const CommandAttempt* attempt);

  CommandEngine* const engine_;
  const CommandPlanner* const planner_;
  CommandPoster* const poster_;
  SerialSource* const serials_;
  Diagnostics* const diagnostics_;
};

}  // namespace zenmo_network::detail
