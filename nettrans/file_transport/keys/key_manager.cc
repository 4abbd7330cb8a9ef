#include "nettrans/file_transport/keys/key_manager.h"

#include "nettrans/file_transport/locked_exchange.h"

namespace zenmo_p2p {

void KeyManager::SetKeyRequestSender(KeyRequestSender sender) {
  LockedExchange(mutex_, sender_, std::move(sender));
}

void KeyManager::SetKeyReceivedCallback(KeyReceivedFn received) {
  LockedExchange(mutex_, received_, std::move(received));
}

void KeyManager::SetUserId(uint32_t user_id) {
  LockedExchange(mutex_, user_id_, user_id);
  CheckPrefetch();
}

void KeyManager::SetClientVersion(int32_t version) {
  LockedExchange(mutex_, client_version_, version);
  CheckPrefetch();
}

void KeyManager::SetSuspended(bool suspended) {
  LockedExchange(mutex_, suspended_, suspended);
  if (!suspended) CheckPrefetch();
}

KeyRecord KeyManager::GetKeys() {
  const KeyRecord none;
  std::unique_lock hold(mutex_);
  if (pacing_.MayAskForAll(base::TimeTicks::Now())) FailRequest(std::move(hold), none.id, true);
  return none;
}

std::vector<uint8_t> KeyManager::GetKey(int32_t key_id) {
  std::unique_lock hold(mutex_);
  if (pacing_.MayAskFor(key_id, base::TimeTicks::Now())) {
    FailRequest(std::move(hold), key_id, false);
  }
  return {};
}

void KeyManager::CheckPrefetch() {
  {
    std::lock_guard hold(mutex_);
    if (prefetched_ || user_id_ == 0 || client_version_ == 0 || suspended_) return;
    prefetched_ = true;
  }
  GetKeys();
}

void KeyManager::FailRequest(std::unique_lock<std::mutex> hold, int32_t key_id, bool allocated) {
  const KeyReceivedFn received = received_;
  hold.unlock();
  if (received) received(key_id, false, {}, allocated);
}

}  // namespace zenmo_p2p
