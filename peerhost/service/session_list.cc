#include "peerhost/service/session_list.h"

#include <algorithm>

#include "platform/base/delete_soon.h"

namespace transfer {

void SessionList::Add(std::unique_ptr<TransferSession> session, base::TimeDelta limit,
                      base::Closure on_dropped) {
  deadlines_[session.get()].Start(FROM_HERE, limit, [this, on_dropped, waiting = session.get()] {
    if (waiting->is_opened()) {
      deadlines_.erase(waiting);
    } else {
      Remove(waiting);
      on_dropped();
    }
  });
  sessions_.push_back(std::move(session));
}

bool SessionList::Remove(TransferSession* session) {
  const auto found = std::ranges::find(sessions_, session, &std::unique_ptr<TransferSession>::get);
  if (found == sessions_.end()) return false;
  deadlines_.erase(session);
  session->Stop();
  base::DeleteSoon(FROM_HERE, std::move(*found));
  sessions_.erase(found);
  return true;
}

bool SessionList::HasAnyHostLeft() const {
  return std::ranges::any_of(sessions_, [](const auto& session) { return session->HasHostLeft(); });
}

void SessionList::Clear() {
  for (const auto& session : sessions_) session->Stop();
  deadlines_.clear();
  sessions_.clear();
}

}  // namespace transfer
