// Threads that wait for replies, each under the serial of its request.
//
//   ReplyWaiter waiter(&pool, serial);  // before the request leaves
//   Send(serial, ...);
//   if (waiter.Wait(limit)) ...
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>

#include "platform/base/waitable_event.h"

namespace zenmo_network::detail {

class ReplyWaiter;

// From any thread.
class ReplyWaiterPool {
 public:
  // False when nobody waits under the serial.
  bool Signal(uint64_t serial);
  // Ends every wait, and later ones at once, until Rearm.
  void WakeAll();
  void Rearm();

 private:
  friend class ReplyWaiter;

  std::mutex mutex_;
  std::map<uint64_t, ReplyWaiter*> waiters_;
  bool shut_down_ = false;
};

class ReplyWaiter {
 public:
  ReplyWaiter(ReplyWaiterPool* pool, uint64_t serial);
  ReplyWaiter(const ReplyWaiter&) = delete;
  ReplyWaiter& operator=(const ReplyWaiter&) = delete;
  ~ReplyWaiter();

  // False when the limit ran out, and at once for serial 0 or a pool that is
  // shut down. Without a limit it waits for the signal.
  bool Wait(std::optional<base::TimeDelta> limit);

 private:
  friend class ReplyWaiterPool;

  ReplyWaiterPool* const pool_;
  const uint64_t serial_;
  bool registered_ = false;
  base::WaitableEvent answered_{false, false};
};

}  // namespace zenmo_network::detail
