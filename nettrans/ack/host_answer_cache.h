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
  // One source of answers. The first server of each group is offered next.
  struct Source {
    std::vector<ServerGroup> groups;
    bool direct = false;  // a name of the host itself: its ports are those of each URL
  };
  struct Ports {
    uint16_t http = 0;
    uint16_t https = 0;
  };

  // Gives the host a plan for each source, unless it has got some already. Then as
  // Lookup.
  std::vector<ServerEntry> Add(const std::string& host, std::vector<Source> sources, Ports ports);

  // False for a host without plans.
  bool Lookup(const std::string& host, Ports ports, std::vector<ServerEntry>* answers) const;

  // Takes note of how a server did. False for a host without plans.
  bool SetResult(const std::string& host, const ServerItemInfo& server, bool success);

  void Clear();

 private:
  // In the order in which plans are offered.
  enum State { kWorked = 1, kUntried = 2, kFailed = 3 };

  struct HostPlan : Source {
    State state = kUntried;
    ServerItemInfo confirmed;  // worked last; without a host for none
  };

  static std::vector<ServerEntry> Answers(const std::vector<HostPlan>& plans, Ports ports);
  static void Reorder(std::vector<HostPlan>* plans, const ServerItemInfo& server, bool success);

  mutable std::mutex mutex_;
  std::map<std::string, std::vector<HostPlan>, HostLess> plans_;
};

}  // namespace zenmo_network::detail
