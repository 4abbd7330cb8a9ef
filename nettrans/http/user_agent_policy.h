// Some networks refuse requests that carry the caller's User-Agent. The policy allows
// one try without it, and remembers for seven days that this helped.
#pragma once

#include <atomic>
#include <mutex>

#include "nettrans/include/registry_store.h"
#include "platform/base/ref_counted.h"
#include "platform/base/time.h"

namespace nettrans_http {

// From any thread. The store is called without a lock; without one the policy works in
// memory.
class UserAgentPolicy {
 public:
  // Reads the decision that is stored there.
  void SetStore(scoped_refptr<IRegistryStore> store);

  bool should_remove() const { return should_remove_; }
  // Whether to try without the header after a failure: true once at most.
  bool TakeRetry() { return !should_remove_ && !retried_.exchange(true); }
  void OnSuccessWithoutUserAgent();

 private:
  void Load(IRegistryStore* store);
  void Save();

  std::atomic<bool> should_remove_{false};
  std::atomic<bool> retried_{false};
  std::atomic<base::Time> record_date_{};  // as it was read

  std::mutex store_mutex_;
  scoped_refptr<IRegistryStore> store_;
};

}  // namespace nettrans_http
