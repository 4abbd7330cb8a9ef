#include "peerhost/service/transfer_listener.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "peerhost/include/service_names.h"
#include "platform/base/delete_soon.h"

namespace transfer {
namespace {

constexpr base::TimeDelta kBetweenTries = base::TimeDelta::FromMilliseconds(50);

}  // namespace

// The service's end of the channel to one host.
class TransferListener::Host final : public IPC::Listener {
 public:
  Host(base::ScopedFD pipe, TransferListener* owner)
      : owner_(owner), channel_(std::move(pipe), this) {
    channel_.Connect();
  }

 private:
  void OnMessageReceived(const IPC::Message& message) override {
    if (message.type() != IPC::kListenConnect) return;
    const std::optional<std::string> session = owner_->CreateSession();
    if (!session) return;
    IPC::Message reply(IPC::kListenConnectReply);
    reply.WriteString(*session);
    channel_.Send(std::move(reply));
  }
  void OnChannelError() override { owner_->OnHostLeft(this); }

  TransferListener* const owner_;
  IPC::ChannelWin channel_;
};

TransferListener::TransferListener(std::function<bool(const std::string&)> create_session)
    : create_session_(std::move(create_session)) {
  RemoveAbandonedNamedPipes();
  Open();
  Publish();
}

TransferListener::~TransferListener() { Close(); }

void TransferListener::Publish() {
  publish_again_.Stop();
  if (share_data_.Publish()) return;
  publish_again_.Start(FROM_HERE, kBetweenTries, [this] { Publish(); });
}

void TransferListener::Open() {
  pipe_.emplace(IPC::ChannelWin::PipeName(ListenChannelName(getpid())));
  if (!pipe_->is_valid()) return OpenAgain();
  base::MessageLoop::current()->WatchFileDescriptor(
      pipe_->descriptor(), base::MessageLoop::WATCH_READ, [this](int) { OnHostWaiting(); });
}

void TransferListener::OpenAgain() {
  Close();
  open_again_.StartOnce(FROM_HERE, kBetweenTries, [this] { Open(); });
}

void TransferListener::Close() {
  if (pipe_) base::MessageLoop::current()->StopWatching(pipe_->descriptor());
  pipe_.reset();
}

void TransferListener::OnHostWaiting() {
  base::ScopedFD host = pipe_->Accept();
  if (host.is_valid()) {
    hosts_.push_back(std::make_unique<Host>(std::move(host), this));
  } else if (errno != EAGAIN) {
    OpenAgain();  // the host would be waiting again at once
  }
}

void TransferListener::OnHostLeft(Host* host) {
  const auto found = std::ranges::find(hosts_, host, &std::unique_ptr<Host>::get);
  base::DeleteSoon(FROM_HERE, std::move(*found));
  hosts_.erase(found);
}

std::optional<std::string> TransferListener::CreateSession() {
  std::string name = "kelo_channel" + std::to_string(++sessions_);
  return create_session_(name) ? std::optional(std::move(name)) : std::nullopt;
}

}  // namespace transfer
