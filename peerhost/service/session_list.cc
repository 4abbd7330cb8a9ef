#include "peerhost/service/session_list.h"

#include <algorithm>

#include "platform/base/delete_soon.h"

namespace transfer {

bool SessionList::Remove(TransferSession* session) {
  const auto found = std::ranges::find(sessions_, session, &std::unique_ptr<TransferSession>::get);
  if (found == sessions_.end()) return false;
  session->Stop();
  base::DeleteSoon(FROM_HERE, std::move(*found));
  sessions_.erase(found);
  return true;
}

void SessionList::Clear() {
  for (const auto& session : sessions_) session->Stop();
  sessions_.clear();
}

}  // namespace transfer
