#include "nettrans/neighbourhood/relay/client_proxy.h"

#include <algorithm>

namespace zenmo_network::detail {

void ClientProxy::Start(bool enabled) {
  registration_.SetEnabled(enabled);
  std::lock_guard hold(start_mutex_);
  if (stop_.IsSignaled() || thread_.IsRunning()) return;
  context_.core.observers->AddReceiver(kRelayCommand, Receive, this);
  if (thread_.Start()) thread_.task_runner()->PostTask(FROM_HERE, [this] { RunRounds(); });
}

void ClientProxy::Stop() {
  {
    std::lock_guard hold(start_mutex_);
    if (stop_.IsSignaled()) return;
    stop_.Signal();
  }
  context_.core.observers->RemoveReceiver(kRelayCommand, Receive, this);
  context_.core.udp->EndWaits();  // the thread may be waiting for candidates
  thread_.Stop();
  service_.Close();
}

bool ClientProxy::SendToUser(zenmo::SocketAddress relay, uint32_t user_id,
                             std::span<const uint8_t> data) {
  return context_.Send(relay,
                       {.kind = RelayDatagram::kToUser, .target_user = user_id, .data = data});
}

bool ClientProxy::PostThroughProxy(zenmo::SocketAddress relay, zenmo::SocketAddress target,
                                   uint32_t user_id, std::span<const uint8_t> data) {
  return context_.Send(
      relay,
      {.kind = RelayDatagram::kToAddress, .target_user = user_id, .target = target, .data = data});
}

void ClientProxy::RunRounds() {
  base::TimeTicks next;
  do {
    next = base::TimeTicks::Now() + context_.times.relay_round;
    registration_.RunRound();
    service_.DropSilentPeers();
  } while (!stop_.TimedWait(std::max(next - base::TimeTicks::Now(), base::TimeDelta())));
}

void ClientProxy::Receive(void* self, const RecvPackage& message) {
  // Only the sender of a datagram that came directly is what it seems to be: a relayed
  // fragment names its own.
  if (message.httpVerb != 0 || message.userProxy) return;
  static_cast<ClientProxy*>(self)->OnPacket(
      message.socket, {message.data(), static_cast<size_t>(message.length())});
}

void ClientProxy::OnPacket(zenmo::SocketAddress sender, std::span<const uint8_t> bytes) {
  const std::optional<RelayDatagram> datagram = RelayDatagram::Parse(bytes);
  if (!datagram) return;
  const uint32_t user = datagram->sender_user;
  const bool for_this_user = datagram->target_user == context_.own.user_id();
  switch (datagram->kind) {
    case RelayDatagram::kCheckReply1:
    case RelayDatagram::kCheckReply2: return nat_checker_->ParseCheckNat304Reply(bytes);
    case RelayDatagram::kRegister: return service_.OnRegister(sender, user);
    case RelayDatagram::kAccepted: return registration_.OnAccepted(sender, user);
    case RelayDatagram::kClosing: return registration_.OnClosing(sender);
    case RelayDatagram::kKeepAlive: return service_.OnKeepAlive(user);
    case RelayDatagram::kKeepAliveAnswer: return registration_.OnKeepAliveAnswer(sender, user);
    case RelayDatagram::kToUser:
      if (for_this_user) Deliver(sender, datagram->data);
      return service_.ForwardToUser(sender, *datagram, bytes);
    case RelayDatagram::kToAddress:
      if (for_this_user) return Deliver(sender, datagram->data);
      return service_.ForwardToAddress(datagram->target, bytes);
  }
}

// Without any lock: receivers may send.
void ClientProxy::Deliver(zenmo::SocketAddress sender, std::span<const uint8_t> data) const {
  RecvPackage message;
  message.socket = sender;
  message.protocolVer = kCrc32Frame;
  message.validPackage = true;
  message.buffer.assign(data.begin(), data.end());
  // A relay message within another would seem to come from the relay.
  if (message.command() != kRelayCommand) context_.core.receive(std::move(message));
}

}  // namespace zenmo_network::detail
