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
  // Gives the host its plans, each of some groups, unless it has got some already.
  // The first server of each group is offered next. Then as Lookup.
  std::vector<ServerEntry> Add(const std::string& host,
                               std::vector<std::vector<ServerGroup>> plans);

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

  static std::vector<ServerEntry> Answers(const std::vector<HostPlan>& plans);

  mutable std::mutex mutex_;
  std::map<std::string, std::vector<HostPlan>> plans_;
};

}  // namespace zenmo_network::detail
