// The servers that didn't answer command 1.
#pragma once

#include <deque>
#include <mutex>
#include <vector>

#include "nettrans/commands/command_package.h"

namespace zenmo_network::detail {

struct UnansweredTarget {
  zenmo::SocketAddress address;
  bool by_http = false;
};

// From any thread. It keeps the newest kMostTargets.
class UnansweredTargets {
 public:
  static constexpr size_t kMostTargets = 1000;

  // Notes where the package was last sent, if it is a command 1 and was sent at all.
  void NoteUnansweredTarget(const CommandPackage& package) {
    if (package.commandID != 1 || package.tryNumber == 0) return;
    std::lock_guard hold(mutex_);
    if (targets_.size() == kMostTargets) targets_.pop_front();
    targets_.push_back({package.destServer, IsHttp(package.sendType)});
  }

  // The oldest first.
  std::vector<UnansweredTarget> GetUnansweredServers() const {
    std::lock_guard hold(mutex_);
    return {targets_.begin(), targets_.end()};
  }

 private:
  mutable std::mutex mutex_;
  std::deque<UnansweredTarget> targets_;
};

}  // namespace zenmo_network::detail
