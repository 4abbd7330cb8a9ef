// Passes keys on to an observer, and keeps the key manager alive. Any thread may call.
#pragma once

#include <memory>
#include <mutex>

#include "common/unknown.h"
#include "nettrans/file_transport/keys/key_manager.h"

namespace zenmo_p2p {

class KeyApplicant : public zenmo::Implements<IKeyApplicant> {
 public:
  explicit KeyApplicant(std::shared_ptr<KeyManager> manager) : manager_(std::move(manager)) {}

  void SetObserver(IKeyObserver* observer) override;
  void DeliverKeyData(int32_t key_id, int32_t succeeded, const std::vector<uint8_t>& key,
                      int32_t allocated) override;

 private:
  const std::shared_ptr<KeyManager> manager_;
  std::recursive_mutex mutex_;  // held while the observer runs, which may call back
  scoped_refptr<IKeyObserver> observer_;
};

}  // namespace zenmo_p2p
