// What the network core notes of its commands: two logs, statistics, connectivity records
// and the servers that didn't answer. The files lie in network_log of the work folder; one
// that can't be written is left out silently.
#pragma once

#include <mutex>

#include "nettrans/diagnostics/call_counter.h"
#include "nettrans/diagnostics/command_log.h"
#include "nettrans/diagnostics/communicate_log.h"
#include "nettrans/diagnostics/connectivity_recorder.h"
#include "nettrans/diagnostics/unanswered_targets.h"

namespace zenmo_network::detail {

// From any thread, also under the engine's lock: nothing here calls back.
class Diagnostics {
 public:
  explicit Diagnostics(const Servers* servers) : connectivity_(servers) {}

  // Makes the folder, and opens the logs whose switch files are there.
  void OpenLogs(const base::FilePath& work_folder);

  // The life of a server command: before it is queued, after each send, and at its end.
  void CountCommand(const CommandPackage& package);
  void RecordSend(const CommandPackage& package);
  void RecordCommandResult(const CommandPackage& package);

  // Begins a new count.
  CallStatistics GetCallStatistics(int32_t connect_type);
  void WriteConnectivityFile(const ConnectivityFileHeader& client);

  CommunicateLog& communicate_log() { return communicate_log_; }
  CommandLog& command_log() { return command_log_; }
  CallCounter& calls() { return calls_; }
  ConnectivityRecorder& connectivity() { return connectivity_; }
  UnansweredTargets& unanswered() { return unanswered_; }

 private:
  base::FilePath folder() const;

  mutable std::mutex folder_mutex_;
  base::FilePath work_folder_;

  CommunicateLog communicate_log_;
  CommandLog command_log_;
  CallCounter calls_;
  ConnectivityRecorder connectivity_;
  UnansweredTargets unanswered_;
};

}  // namespace zenmo_network::detail
