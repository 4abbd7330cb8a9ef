#include "peerhost/service/core_notices.h"

#include <functional>

#include "common/unknown.h"
#include "peerhost/core/weak_context.h"
#include "peerhost/service/session_list.h"
#include "peerhost/service/single_callback_sink.h"

namespace transfer {
namespace {

using Context = WeakContext<CoreNotices>;

constexpr int32_t kAllCommands = -1;

class NatCheckObserver final : public zenmo::Implements<INatCheckObserver> {
 public:
  using NatType = zenmo_network::ZNatType;

  explicit NatCheckObserver(std::function<void(NatType)> found) : found_(std::move(found)) {}
  void OnNatType(NatType type) override { found_(type); }

 private:
  const std::function<void(NatType)> found_;
};

}  // namespace

template <class Notice>
auto CoreNotices::ToSessions(Notice notice) {
  return callbacks_.Make([this, notice](const auto&... args) { sessions_.Tell(notice, args...); });
}

template <class Notice>
auto CoreNotices::ToOpenedSessions(Notice notice) {
  return callbacks_.Make(
      [this, notice](const auto&... args) { sessions_.TellOpened(notice, args...); });
}

void CoreNotices::Listen(const NetworkCore& core, ServiceObjects* service) {
  void* const context = Context::Make(weak_from_this());
  core.network->SetStatusChangedCallback(&OnStatusChangedCallback, context);
  core.network->AddReplyObserver(kAllCommands, &AsyncReply, context);
  core.network->SetHttpResultCallback(ToOpenedSessions(&NetworkNotices::SendCommandRetryCounts));
  service->http_observer =
      zenmo::Make<SingleCallbackSink>(ToOpenedSessions(&NetworkNotices::SendHttpRequestReport));
  service->nat_observer =
      zenmo::Make<NatCheckObserver>(ToSessions(&NetworkNotices::OnNatTypeFound));
  if (core.keys) core.keys->SetKeyReceivedCallback(ToSessions(&KeyCommands::SendKeyInfo));
  if (core.p2p) core.p2p->SetReadyCallback(ToSessions(&StartCommands::SendP2PReady));
}

void CoreNotices::OnStatusChangedCallback(void* context, int32_t status) {
  const auto notices = Context::Lock(context);
  if (!notices) return;
  const auto tell = notices->ToSessions(&StartCommands::SendNetworkStatus);
  tell(status);
}

void CoreNotices::AsyncReply(void* context, int32_t command_id, uint64_t serial,
                             zenmo::NetworkError result, const uint8_t* data, int32_t length) {
  const auto notices = Context::Lock(context);
  if (!notices || !ServerRequests::IsForHost(command_id)) return;
  const auto tell = notices->ToOpenedSessions(&ServerRequests::AsyncReply);
  tell(command_id, serial, CoreAnswer::Copy(result, data, length));
}

}  // namespace transfer
