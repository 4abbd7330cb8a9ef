#include "peerhost/testing/host_channel.h"

#include <algorithm>
#include <future>

#include "peerhost/include/service_names.h"
#include "peerhost/include/share_data.h"
#include "platform/base/values.h"

namespace transfer {
namespace {

constexpr std::chrono::milliseconds kBetweenTries{20};

int TypeOf(const std::string& json) {
  const auto value = base::JSONReader::Read(json);
  int type = 0;
  if (value && value->AsDictionary()) value->AsDictionary()->GetInteger("type", &type);
  return type;
}

bool Is(HostChannel::Received& message, MessageId id) {
  if (message.type != id.kind) return false;
  if (!message.json_type) message.json_type = TypeOf(message.text);
  return message.json_type == id.type;
}

std::unique_ptr<HostChannel> AskForSession(base::TimeDelta limit) {
  const int service = ShareData::GetServicePid();
  if (service == 0) return nullptr;
  const auto listen = HostChannel::Connect(ListenChannelName(service));
  if (!listen) return nullptr;
  listen->Send(IPC::kListenConnect);
  const auto reply = listen->Next(limit);
  return reply ? HostChannel::Connect(reply->text) : nullptr;
}

}  // namespace

std::unique_ptr<HostChannel> HostChannel::Connect(const std::string& name) {
  std::unique_ptr<HostChannel> host(new HostChannel);
  host->thread_.StartWithOptions({base::MessageLoop::TYPE_IO});
  std::promise<bool> connected;
  host->thread_.task_runner()->PostTask(FROM_HERE, [&] {
    host->channel_.emplace(name, IPC::ChannelWin::MODE_CLIENT, host.get());
    connected.set_value(host->channel_->Connect());
  });
  return connected.get_future().get() ? std::move(host) : nullptr;
}

HostChannel::~HostChannel() {
  thread_.task_runner()->PostTask(FROM_HERE, [this] { channel_.reset(); });
  thread_.Stop();
}

void HostChannel::Send(IPC::MessageType type, const std::string& text, const std::string& body) {
  thread_.task_runner()->PostTask(FROM_HERE, [this, type, text, body] {
    IPC::Message message(type);
    message.WriteString(text);
    if (type == IPC::kCommunicate || type == IPC::kTransport) message.WriteString(body);
    channel_->Send(std::move(message));
  });
}

std::optional<HostChannel::Received> HostChannel::Next(base::TimeDelta limit) {
  return Take([](Received&) { return true; }, limit);
}

std::optional<HostChannel::Received> HostChannel::Next(MessageId id, base::TimeDelta limit) {
  return Take([id](Received& message) { return Is(message, id); }, limit);
}

std::optional<TransportDownDetail> HostChannel::NextDetail(base::TimeDelta limit) {
  const auto found = Take([](Received& message) { return message.detail.has_value(); }, limit);
  return found ? found->detail : std::nullopt;
}

std::optional<HostChannel::Received> HostChannel::NextButCounters(base::TimeDelta limit) {
  return Take(
      [](Received& message) {
        return !Is(message, TC::kMusicCdnStat) && !Is(message, TC::kMVStat) &&
               !Is(message, TC::kCloudUploadStat);
      },
      limit);
}

std::optional<HostChannel::Received> HostChannel::Take(
    const std::function<bool(Received&)>& is_wanted, base::TimeDelta limit) {
  std::unique_lock hold(mutex_);
  auto found = received_.end();
  changed_.wait_for(hold, std::chrono::microseconds(limit.InMicroseconds()), [&] {
    found = std::ranges::find_if(received_, is_wanted);
    return closed_ || found != received_.end();
  });
  if (found == received_.end()) return std::nullopt;
  Received next = std::move(*found);
  received_.erase(found);
  return next;
}

bool HostChannel::is_closed() {
  std::lock_guard hold(mutex_);
  return closed_;
}

void HostChannel::OnMessageReceived(const IPC::Message& message) {
  Received received{message.type(), {}, {}};
  base::PickleIterator values(message);
  if (message.type() == IPC::kTransportDownDetail) {
    received.detail = ReadTransportDownDetail(message);
  } else if (values.ReadString(&received.text)) {
    values.ReadString(&received.body);
  }
  std::lock_guard hold(mutex_);
  received_.push_back(std::move(received));
  changed_.notify_all();
}

void HostChannel::OnChannelError() {
  std::lock_guard hold(mutex_);
  closed_ = true;
  changed_.notify_all();
}

std::unique_ptr<HostChannel> ConnectToService(base::TimeDelta limit) {
  const base::TimeTicks end = base::TimeTicks::Now() + limit;
  for (;;) {
    const base::TimeDelta left = end - base::TimeTicks::Now();
    if (left <= base::TimeDelta()) return nullptr;
    // The process id may be that of a service which crashed, and the next one is
    // about to tell its own.
    if (auto session = AskForSession(left)) return session;
    std::this_thread::sleep_for(kBetweenTries);
  }
}

}  // namespace transfer
