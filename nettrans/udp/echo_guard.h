// Tells which echo requests to answer. An answer is itself a valid request: two
// clients would bounce one forged datagram for ever.
#pragma once

#include <map>
#include <utility>
#include <vector>

#include "common/socket_address.h"
#include "platform/base/time.h"

namespace zenmo_network::detail {

// One thread.
class EchoGuard {
 public:
  explicit EchoGuard(base::TimeDelta memory = base::TimeDelta::FromSeconds(1)) : memory_(memory) {}

  // False for what that sender has just been answered. When there are too many to
  // remember, the oldest is forgotten.
  bool MayAnswer(zenmo::SocketAddress sender, const std::vector<uint8_t>& request);

 private:
  const base::TimeDelta memory_;
  std::map<std::pair<zenmo::SocketAddress, std::vector<uint8_t>>, base::TimeTicks> answered_;
};

}  // namespace zenmo_network::detail
