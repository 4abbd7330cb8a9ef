#include "peerhost/service/core_notices.h"

#include "peerhost/service/session_list.h"

namespace transfer {
namespace {

// Copies the arguments, and calls the topic of every session with them.
template <class Notice, class... Args>
void PostToSessions(Notice notice, const Args&... args) {
  CoreNotices::Post([=](SessionList& sessions) { sessions.Tell(notice, args...); });
}

void OnStatusChangedCallback(void*, int32_t status) {
  PostToSessions(&StartCommands::SendNetworkStatus, status);
}

void OnP2PReady() { PostToSessions(&StartCommands::SendP2PReady); }

}  // namespace

void CoreNotices::Listen(const NetworkCore& core, scoped_refptr<base::SequencedTaskRunner> loop,
                         SessionList* sessions) {
  {
    CoreNotices& notices = Instance();
    std::lock_guard hold(notices.mutex_);
    notices.loop_ = std::move(loop);
    notices.sessions_ = sessions;
  }
  core.network->SetStatusChangedCallback(&OnStatusChangedCallback, nullptr);
  if (core.p2p) core.p2p->SetReadyCallback(&OnP2PReady);
}

void CoreNotices::Post(std::function<void(SessionList&)> notice) {
  CoreNotices& notices = Instance();
  std::lock_guard hold(notices.mutex_);
  notices.loop_->PostTask(
      FROM_HERE, [notice = std::move(notice), sessions = notices.sessions_] { notice(*sessions); });
}

CoreNotices& CoreNotices::Instance() {
  static auto* const instance = new CoreNotices;
  return *instance;
}

}  // namespace transfer
