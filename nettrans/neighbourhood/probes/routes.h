// Whether, and by which way, an address can be reached. Nothing is sent.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>

#include "nettrans/neighbourhood/probes/adapter_list.h"

namespace zenmo_network::detail {

struct Route {
  uint32_t interface_index = 0;
  uint32_t next_hop = 0;  // in network byte order; 0 in the adapter's own network

  bool operator==(const Route&) const = default;
};

// Of the routes whose network holds the address the one with the lowest destination,
// else the default route with the lowest metric. Only routes over a connected adapter
// count: the system keeps the others when a cable is pulled. From any thread.
std::optional<Route> FindRoute(uint32_t ip);
// The same in a table laid out like /proc/net/route.
std::optional<Route> FindRoute(uint32_t ip, const std::string& table, const AdapterList& adapters);

// From any thread.
class NetworkAliveProbe {
 public:
  // The target is an address in network byte order, 0 for none.
  explicit NetworkAliveProbe(uint32_t target = 0) : target_(target) {}
  uint32_t target() const { return target_; }
  void set_target(uint32_t target) { target_ = target; }

  // True when there is a route to the target, or any connected adapter with an address.
  bool Check();
  // What the last check found.
  bool alive() const { return alive_; }

 private:
  std::atomic<uint32_t> target_;
  std::atomic<bool> alive_{false};
};

}  // namespace zenmo_network::detail
