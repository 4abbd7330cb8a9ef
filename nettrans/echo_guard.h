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
  // False for what that sender has been answered within the last second, and
  // while there are too many to remember.
  bool MayAnswer(zenmo::SocketAddress sender, const std::vector<uint8_t>& request);

 private:
  std::map<std::pair<zenmo::SocketAddress, std::vector<uint8_t>>, base::TimeTicks> answered_;
};

}  // namespace zenmo_network::detail
