#include "peerhost/service/core_notices.h"

#include "peerhost/service/session_list.h"

namespace transfer {
namespace {

constexpr int32_t kAllCommands = -1;

// Copies the arguments, and calls the topic of every session with them.
template <class Notice, class... Args>
void PostToSessions(Notice notice, const Args&... args) {
  CoreNotices::Post([=](SessionList& sessions) { sessions.Tell(notice, args...); });
}

void OnStatusChangedCallback(void*, int32_t status) {
  PostToSessions(&StartCommands::SendNetworkStatus, status);
}

void OnP2PReady() { PostToSessions(&StartCommands::SendP2PReady); }

void AsyncReply(void*, int32_t command_id, uint64_t serial, zenmo::NetworkError result,
                const uint8_t* data, int32_t length) {
  if (!ServerRequests::IsForHost(command_id)) return;
  CoreNotices::Post([=, answer = CoreAnswer::Copy(result, data, length)](SessionList& sessions) {
    sessions.TellOpened(&ServerRequests::AsyncReply, command_id, serial, answer);
  });
}

void OnKeyReceived(int32_t key_id, bool succeeded, const std::vector<uint8_t>& key,
                   bool allocated) {
  PostToSessions(&KeyCommands::SendKeyInfo, key_id, succeeded, key, allocated);
}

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
  core.network->AddReplyObserver(kAllCommands, &AsyncReply, nullptr);
  if (core.keys) core.keys->SetKeyReceivedCallback(&OnKeyReceived);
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
