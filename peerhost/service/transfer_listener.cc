#include "peerhost/service/transfer_listener.h"

#include <unistd.h>

#include "peerhost/include/service_names.h"

namespace transfer {
namespace {

constexpr base::TimeDelta kBetweenTries = base::TimeDelta::FromMilliseconds(50);

}  // namespace

TransferListener::TransferListener(std::function<bool(const std::string&)> create_session)
    : create_session_(std::move(create_session)) {
  RemoveAbandonedNamedPipes();
  Publish();
  Open();
}

void TransferListener::Publish() {
  publish_again_.Stop();
  if (share_data_.Publish()) return;
  publish_again_.Start(FROM_HERE, kBetweenTries, [this] { Publish(); });
}

void TransferListener::Open() {
  reopen_.Stop();
  channel_.reset();  // frees the name
  channel_.emplace(ListenChannelName(getpid()), IPC::ChannelWin::MODE_SERVER, this);
  if (!channel_->Connect()) reopen_.Start(FROM_HERE, kBetweenTries, [this] { Open(); });
}

void TransferListener::OnMessageReceived(const IPC::Message& message) {
  if (message.type() == IPC::kListenConnect) OnConnect();
}

void TransferListener::OnChannelError() {
  reopen_.Start(FROM_HERE, base::TimeDelta(), [this] { Open(); });
}

void TransferListener::OnConnect() {
  const std::string name = "kelo_channel" + std::to_string(++sessions_);
  if (!create_session_(name)) return;
  IPC::Message reply(IPC::kListenConnectReply);
  reply.WriteString(name);
  channel_->Send(std::move(reply));
}

}  // namespace transfer
