// CommandIDPackgeLog.txt: the payloads of chosen commands, in hexadecimal digits.
//
// The marker file CommandIDPackgeLog.bin switches it on, and CommandIDPackgeList.txt names
// the commands, one number a line.
#pragma once

#include <span>
#include <vector>

#include "nettrans/commands/command_package.h"
#include "nettrans/common/tick_timeout.h"
#include "nettrans/diagnostics/switched_log.h"

namespace zenmo_network::detail {

// From any thread. Nothing happens while the log is closed, or for a command that isn't listed.
class CommandLog {
 public:
  void Open(const base::FilePath& folder);

  void LoadCommandLogFilter();
  // Loads the list again once it is five seconds old.
  void Poll();

  void LogCommand(const CommandPackage& package);
  // These two go by the word that the payload begins with.
  void LogMessage(const char* tag, const RecvPackage& message);
  void LogPost(uint32_t ip, std::span<const uint8_t> data);

 private:
  bool IsListed(int32_t command_id) const;
  void WriteSend(const char* tag, int32_t command_id, uint32_t ip, std::span<const uint8_t> data);

  SwitchedLog log_;

  mutable std::mutex mutex_;
  base::FilePath list_path_;
  std::vector<int32_t> filter_;
  TickTimeout filter_age_;
};

}  // namespace zenmo_network::detail
