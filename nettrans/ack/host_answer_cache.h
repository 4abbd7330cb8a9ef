// Where URL hosts can be reached, in the order to try: what worked comes first,
// what failed goes last.
#pragma once

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "nettrans/ack/server_lists.h"

namespace zenmo_network::detail {

// From any thread.
class HostAnswerCache {
 public:
  // One more plan for the host. The first server of each group is offered next.
  void Add(const std::string& host, std::vector<ServerGroup> groups);

  // False for a host without plans.
  bool Lookup(const std::string& host, std::vector<ServerEntry>* answers) const;

  // Takes note of how a server did. False for a host without plans.
  bool SetResult(const std::string& host, const ServerItemInfo& server, bool success);

  void Clear();

 private:
  // In the order in which plans are offered.
  enum State { kWorked = 1, kUntried = 2, kFailed = 3 };

  struct HostPlan {
    State state = kUntried;
    ServerItemInfo confirmed;  // worked last; without a host for none
    std::vector<ServerGroup> groups;
  };

  mutable std::mutex mutex_;
  std::map<std::string, std::vector<HostPlan>> plans_;
};

}  // namespace zenmo_network::detail
