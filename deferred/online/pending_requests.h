// Who waits for which reply. Any thread.
//
// What waits may hold references to the host's objects: it is never destroyed
// under the lock, since that calls the host.
#pragma once

#include <map>
#include <mutex>
#include <utility>

namespace lyric::internal {

template <class Waiting>
class PendingRequests {
 public:
  // False when the id waits already, and after Close.
  bool Add(int id, Waiting waiting) {
    std::lock_guard hold(lock_);
    return !closed_ && waiting_.try_emplace(id, std::move(waiting)).second;
  }

  // Empty when nothing waits under the id.
  Waiting Take(int id) {
    std::lock_guard hold(lock_);
    auto node = waiting_.extract(id);
    return node ? std::move(node.mapped()) : Waiting();
  }

  // Drops what waits.
  void Close() {
    std::map<int, Waiting> dropped;
    std::lock_guard hold(lock_);
    closed_ = true;
    dropped.swap(waiting_);
  }
  bool closed() const {
    std::lock_guard hold(lock_);
    return closed_;
  }

 private:
  mutable std::mutex lock_;
  std::map<int, Waiting> waiting_;
  bool closed_ = false;
};

}  // namespace lyric::internal
