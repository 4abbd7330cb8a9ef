#include "nettrans/common/reply_waiter.h"

namespace zenmo_network::detail {

bool ReplyWaiterPool::Signal(uint64_t serial) {
  std::lock_guard hold(mutex_);
  auto found = waiters_.find(serial);
  if (found == waiters_.end()) return false;
  found->second->answered_.Signal();
  return true;
}

void ReplyWaiterPool::WakeAll() {
  std::lock_guard hold(mutex_);
  shut_down_ = true;
  for (auto& [serial, waiter] : waiters_) waiter->answered_.Signal();
}

void ReplyWaiterPool::Rearm() {
  std::lock_guard hold(mutex_);
  shut_down_ = false;
}

ReplyWaiter::ReplyWaiter(ReplyWaiterPool* pool, uint64_t serial) : pool_(pool), serial_(serial) {
  std::lock_guard hold(pool->mutex_);
  if (serial != 0 && !pool->shut_down_) registered_ = pool->waiters_.emplace(serial, this).second;
}

ReplyWaiter::~ReplyWaiter() {
  std::lock_guard hold(pool_->mutex_);
  if (registered_) pool_->waiters_.erase(serial_);
}

bool ReplyWaiter::Wait(std::optional<base::TimeDelta> limit) {
  if (!registered_) return false;
  if (limit) return answered_.TimedWait(*limit);
  answered_.Wait();
  return true;
}

}  // namespace zenmo_network::detail
