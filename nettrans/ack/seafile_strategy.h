// Spreads callers over the "seafile" servers, which know who holds a file.
//
// There is a list for each server of the service's first group; list i holds server i of
// every group. A caller's filter id picks its list, and it keeps that list, in the order
// that it may give it, until the server lists change.
#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <vector>

#include "nettrans/ack/servers.h"

namespace zenmo_network::detail {

// From any thread.
class SeafileStrategy {
 public:
  using List = std::vector<ServerEntry>;

  explicit SeafileStrategy(const Servers* servers) : servers_(servers) {}

  // False, with nothing written, for a command without servers.
  bool GetServersInfo(int32_t command_id, uint32_t filter_id, uint32_t* index, List* list,
                      int32_t* timeout_ms);

  // With these three a caller moves the server that answered to the front of its list.
  // Empty for an index that has none.
  List GetEntry(uint32_t index) const;
  // Takes out the first server of that host whose UDP and HTTP ports both are `port`.
  std::optional<ServerEntry> RemoveServer(uint32_t index, const std::string& host, uint16_t port);
  void SetEntry(uint32_t index, List list);

  // The time limit of a look-up's first attempt.
  void set_first_timeout(int32_t ms) { first_timeout_ms_ = ms; }

 private:
  // Those made of older server lists, or for another service. Holds the lock.
  void ForgetOldLists(int32_t command_id);

  const Servers* const servers_;
  std::atomic<int32_t> first_timeout_ms_{2000};

  mutable std::mutex mutex_;
  std::map<uint32_t, List> lists_;  // those asked for: all would be groups times servers
  int32_t generation_ = 0;
  int32_t service_ = 0;
};

}  // namespace zenmo_network::detail
