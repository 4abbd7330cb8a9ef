// Sums up the commands from one look at the statistics to the next.
#pragma once

#include <mutex>

#include "nettrans/commands/command_package.h"
#include "nettrans/include/network_config.h"
#include "platform/base/file_path.h"

namespace zenmo_network::detail {

// From any thread. A sum stops at the largest number of 32 bits.
class CallCounter {
 public:
  void CountCall();
  // Gives the new sum of the run times, in milliseconds.
  int32_t AddResult(const CommandPackage& package);

  // Begins a new count. Where qualityLog.txt exists in the folder, it gets a line.
  CallStatistics Take(int32_t connect_type, const base::FilePath& folder);

 private:
  std::mutex mutex_;
  CallStatistics sums_;
};

}  // namespace zenmo_network::detail
