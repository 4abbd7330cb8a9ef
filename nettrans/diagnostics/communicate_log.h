// communicateLog.txt: a line for every send, every message that arrives, and every finished
// server command. It is written only where somebody has made the file.
#pragma once

#include "nettrans/commands/command_package.h"
#include "nettrans/diagnostics/switched_log.h"

namespace zenmo_network::detail {

// From any thread. Nothing happens while the log is closed.
class CommunicateLog {
 public:
  void Open(const base::FilePath& folder);

  // With the milliseconds since the log was opened.
  void LogEvent(const char* event);
  void LogSendPackage(const CommandPackage& package);
  // `call_time` is the sum of all commands since the statistics were last read.
  void LogCommand(int32_t call_time, const CommandPackage& package);
  void LogRecvPackage(const RecvPackage& message);

 private:
  SwitchedLog log_;
};

}  // namespace zenmo_network::detail
