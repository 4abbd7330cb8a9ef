#include "nettrans/file_transport/keys/key_applicant.h"

#include "nettrans/file_transport/locked_exchange.h"

namespace zenmo_p2p {

void KeyApplicant::SetObserver(IKeyObserver* observer) {
  LockedExchange(mutex_, observer_, observer);
}

void KeyApplicant::DeliverKeyData(int32_t key_id, int32_t succeeded,
                                  const std::vector<uint8_t>& key, int32_t allocated) {
  std::lock_guard hold(mutex_);
  // A reference for the call: the observer may remove itself.
  if (const scoped_refptr<IKeyObserver> observer = observer_) {
    observer->OnKeyData(key_id, succeeded, key.data(), static_cast<int32_t>(key.size()), allocated);
  }
}

}  // namespace zenmo_p2p
