#include "nettrans/file_transport/keys/key_request_pacing.h"

namespace zenmo_p2p {

bool KeyRequestPacing::MayAskForAll(base::TimeTicks now) {
  if (!first_for_all_) {
    first_for_all_ = now;
  } else if (now - last_for_all_ < kInterval || now - *first_for_all_ >= kGiveUpAfter) {
    return false;
  }
  last_for_all_ = now;
  return true;
}

bool KeyRequestPacing::MayAskFor(int32_t key_id, base::TimeTicks now) {
  while (!recent_.empty() && now - recent_.front().time >= kInterval) {
    recent_ids_.erase(recent_.front().key_id);
    recent_.pop_front();
  }
  if (!recent_ids_.insert(key_id).second) return false;
  recent_.push_back({key_id, now});
  return true;
}

}  // namespace zenmo_p2p
