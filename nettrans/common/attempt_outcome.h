// What both HTTP stacks do alike about the end of an attempt.
#pragma once

#include <mutex>
#include <string>

#include "nettrans/include/http_quality.h"
#include "platform/base/ref_counted.h"
#include "platform/base/time.h"

namespace nettrans_http {

// An attempt fails when it has collected more.
inline constexpr size_t kLargestBody = 256 << 20;

inline bool IsSuccessOrRedirect(int status) { return status >= 200 && status <= 399; }

// Fills in success, class, detail and elapsed time. `result` is a stack's own number.
inline void SetOutcome(zenmo_network::NetQualityStatData::ResultClass result_class, int result,
                       int status, base::TimeDelta elapsed,
                       zenmo_network::NetQualityStatData* quality) {
  quality->resultClass = result_class;
  quality->success = result_class == zenmo_network::NetQualityStatData::kSuccess;
  if (quality->success) {
    quality->elapsed = elapsed.InMilliseconds();
  } else {
    quality->detail = '(' + std::to_string(result) + ")(" + std::to_string(status) + ')';
  }
}

// Holds the observer, which any thread may replace while others tell it.
class QualityObserverSlot {
 public:
  void Set(scoped_refptr<IHttpQualityObserver> observer) {
    std::lock_guard hold(mutex_);
    std::swap(observer_, observer);  // the old one is released without the lock
  }

  void Tell(const zenmo_network::NetQualityStatData& quality) {
    std::unique_lock hold(mutex_);
    const scoped_refptr<IHttpQualityObserver> observer = observer_;
    hold.unlock();
    if (observer) observer->OnRequestQuality(quality);
  }

 private:
  std::mutex mutex_;
  scoped_refptr<IHttpQualityObserver> observer_;
};

}  // namespace nettrans_http
