#include "nettrans/udp/udp_client.h"

#include <algorithm>
#include <cstring>

namespace zenmo_network::detail {
namespace {

constexpr base::TimeDelta kReplyLimit = base::TimeDelta::FromMilliseconds(2500);
constexpr size_t kEchoSize = 21;
constexpr size_t kEchoCleared = 17;
// So many datagrams in a row; then the loop looks whether it shall end.
constexpr int kAtOnce = 256;

}  // namespace

UdpClient::UdpClient(ReceiveCallback receive) : receive_(std::move(receive)) {}

bool UdpClient::Start(uint16_t port) {
  Stop();
  std::shared_ptr<UdpSocket> socket = UdpSocket::Open(port);
  if (!socket || !thread_.StartWithOptions({base::MessageLoop::TYPE_IO})) return false;
  waiter_pool_.Rearm();
  {
    std::lock_guard hold(socket_mutex_);
    socket_ = socket;
  }
  thread_.task_runner()->PostTask(FROM_HERE, [this, socket] {
    base::MessageLoop::current()->WatchFileDescriptor(socket->descriptor(),
                                                      base::MessageLoop::WATCH_READ,
                                                      [this, socket](int) { OnReadable(*socket); });
  });
  return true;
}

void UdpClient::Stop() {
  EndWaits();
  thread_.Stop();
  std::lock_guard hold(socket_mutex_);
  socket_ = nullptr;
  association_ = nullptr;
}

uint16_t UdpClient::local_port() const {
  const std::shared_ptr<UdpSocket> socket = this->socket();
  return socket ? socket->port() : 0;
}

std::shared_ptr<UdpSocket> UdpClient::socket() const {
  std::lock_guard hold(socket_mutex_);
  return socket_;
}

bool UdpClient::Send(uint8_t type, zenmo::SocketAddress to, uint64_t serial,
                     std::span<const uint8_t> payload) {
  const std::shared_ptr<UdpSocket> socket = this->socket();
  if (!socket) return false;
  switch (type) {
    case kRawDatagram: return socket->SendTo(to, payload);
    case kWithCrc16: return socket->SendTo(to, BuildCrc16Frame(serial, payload));
    case kWithCrc32: return socket->SendTo(to, BuildCrc32Frame(serial, payload));
    case kInFragments: return SendFragments(*socket, to, serial, payload);
    default: return false;
  }
}

bool UdpClient::SendFragments(const UdpSocket& socket, zenmo::SocketAddress to, uint64_t serial,
                              std::span<const uint8_t> payload) {
  const size_t count = (payload.size() + kFragmentPayload - 1) / kFragmentPayload;
  if (count > kMostFragments) return false;
  FragmentHeader header;
  header.peer = to;
  header.serial = serial;
  header.total_length = static_cast<uint16_t>(payload.size());
  header.count = static_cast<uint8_t>(count);
  header.missing = assembler_.Missing(serial, to.ip);
  for (; header.number < count; ++header.number) {
    const std::span<const uint8_t> rest = payload.subspan(header.number * kFragmentPayload);
    const std::span<const uint8_t> part = rest.first(std::min(rest.size(), kFragmentPayload));
    if (!socket.SendTo(to, BuildFragment(header, part))) return false;
  }
  return true;
}

int32_t UdpClient::SendAndWait(zenmo::SocketAddress to, uint64_t serial,
                               std::span<const uint8_t> payload, void* reply,
                               int32_t* reply_length) {
  ReplyWaiter answered(&waiter_pool_, serial);
  Waiter waiter{to.ip,
                {static_cast<uint8_t*>(reply), static_cast<size_t>(std::max(*reply_length, 0))}};
  *reply_length = 0;
  {
    std::lock_guard hold(waiters_mutex_);
    waiters_[serial] = &waiter;
  }
  const std::vector<uint8_t> frame = BuildCrc32Frame(serial, payload);
  const std::shared_ptr<UdpSocket> socket = this->socket();
  const bool sent = socket && socket->SendTo(to, frame);
  if (sent) answered.Wait(kReplyLimit);

  std::lock_guard hold(waiters_mutex_);
  // A reply takes the entry out.
  const bool replied = waiters_.erase(serial) == 0;
  if (!sent) return -1;
  if (!replied) return -2;
  *reply_length = waiter.length;
  return static_cast<int32_t>(frame.size());
}

bool UdpClient::AssociateSocks5(const ProxySettings& proxy, const std::atomic<bool>& stopping) {
  std::unique_ptr<Socks5UdpAssociation> association = Socks5UdpAssociation::Open(proxy, stopping);
  std::lock_guard hold(socket_mutex_);
  if (!association || !socket_) return false;
  socket_->SetRelay(association->relay());
  association_ = std::move(association);
  return true;
}

bool UdpClient::HasSocks5Relay() {
  std::lock_guard hold(socket_mutex_);
  if (association_ && association_->IsAlive()) return true;
  DropRelay();
  return false;
}

void UdpClient::DropSocks5Relay() {
  std::lock_guard hold(socket_mutex_);
  DropRelay();
}

void UdpClient::DropRelay() {
  if (socket_) socket_->SetRelay({});
  association_ = nullptr;
}

void UdpClient::OnReadable(const UdpSocket& socket) {
  uint8_t buffer[kLargestDatagram + UdpSocket::kRelayHeader];
  for (int i = 0; i < kAtOnce; ++i) {
    RecvPackage message;
    std::span<const uint8_t> data;
    if (!socket.ReceiveFrom(buffer, &message.socket, &data)) return;
    if (data.empty() || data.size() > kLargestDatagram) continue;
    message.buffer.assign(data.begin(), data.end());
    OnDatagram(socket, std::move(message));
  }
}

void UdpClient::OnDatagram(const UdpSocket& socket, RecvPackage message) {
  switch (message.buffer[0]) {
    case kFragment: return OnFragment(socket, std::move(message));
    case kEchoRequest: return OnEchoRequest(socket, std::move(message));
    default:
      if (DecodeFrame(&message)) Deliver(std::move(message));
  }
}

void UdpClient::OnFragment(const UdpSocket& socket, RecvPackage message) {
  zenmo::SocketAddress destination;
  if (TakeRelayRequest(message.buffer, message.socket, &destination)) {
    socket.SendTo(destination, message.buffer);
    return;
  }
  FragmentHeader header;
  if (!DecodeFragment(message.buffer, &header)) return;
  if (header.flags & kRelayed) {
    message.proxy = message.socket;
    message.socket = header.peer;
    message.userProxy = true;
  }
  message.protocolVer = kFragment;
  message.serial = header.serial;
  message.payloadOffset = FragmentHeader::kSize;
  if (auto whole = assembler_.Add(header, std::move(message))) Deliver(std::move(*whole));
}

void UdpClient::OnEchoRequest(const UdpSocket& socket, RecvPackage message) {
  if (message.buffer.size() < kEchoSize) return;
  message.buffer.resize(kEchoSize);
  if (!echo_guard_.MayAnswer(message.socket, message.buffer)) return;
  std::fill(message.buffer.begin() + kEchoCleared, message.buffer.end(), 0);
  socket.SendTo(message.socket, message.buffer);
}

void UdpClient::Deliver(RecvPackage message) {
  if (AnswerWaiter(message)) return;
  message.validPackage = true;
  if (receive_) receive_(std::move(message));
}

bool UdpClient::AnswerWaiter(const RecvPackage& message) {
  {
    std::lock_guard hold(waiters_mutex_);
    auto found = waiters_.find(message.serial);
    if (found == waiters_.end()) return false;
    Waiter& waiter = *found->second;
    if (message.userProxy || message.socket.ip != waiter.server) return false;
    if (waiter.buffer.size() >= static_cast<size_t>(message.length())) {
      std::copy_n(message.data(), message.length(), waiter.buffer.begin());
      waiter.length = message.length();
    }
    waiters_.erase(found);
  }
  waiter_pool_.Signal(message.serial);
  return true;
}

}  // namespace zenmo_network::detail
