#include "nettrans/neighbourhood/relay/relay_service.h"

#include <netinet/in.h>

#include <algorithm>

#include "platform/win32/adapters.h"

namespace zenmo_network::detail {
namespace {

constexpr size_t kMostPeers = 10;
// Asking the system for each datagram would cost more than forwarding it.
constexpr base::TimeDelta kOwnAddressesKept = base::TimeDelta::FromSeconds(1);

}  // namespace

void RelayService::OnRegister(zenmo::SocketAddress sender, uint32_t user_id) {
  std::lock_guard hold(mutex_);
  if (!peers_.contains(user_id)) {
    if (closed_ || peers_.size() >= kMostPeers) return;
    context_.statistics.Count(&IpRequestStats::proxyUser);
  }
  peers_[user_id] = {sender, base::TimeTicks::Now()};
  context_.Send(sender, {RelayDatagram::kAccepted});
}

void RelayService::OnKeepAlive(uint32_t user_id) {
  std::lock_guard hold(mutex_);
  const auto peer = peers_.find(user_id);
  if (peer == peers_.end()) return;
  peer->second.last_seen = base::TimeTicks::Now();
  context_.Send(peer->second.address, {RelayDatagram::kKeepAliveAnswer});
}

void RelayService::ForwardToUser(zenmo::SocketAddress sender, const RelayDatagram& datagram,
                                 std::span<const uint8_t> bytes) {
  if (!context_.own.is_reachable()) return;
  std::lock_guard hold(mutex_);
  const auto peer = peers_.find(datagram.target_user);
  const bool found = peer != peers_.end();
  if (found && Forward(peer->second.address, bytes)) {
    context_.statistics.Count(&IpRequestStats::helpPostData);
  }
  context_.core.PostDatagram(sender,
                             BuildReceipt(context_.own.client_version(), found, datagram.data));
}

void RelayService::ForwardToAddress(zenmo::SocketAddress target, std::span<const uint8_t> bytes) {
  std::lock_guard hold(mutex_);
  Forward(target, bytes);
}

bool RelayService::Forward(zenmo::SocketAddress target, std::span<const uint8_t> bytes) {
  return !RelayDatagram::IsTooLong(bytes) && !ComesBack(target) &&
         context_.core.PostDatagram(target, bytes);
}

// A datagram that this client sends to itself would circle for ever.
bool RelayService::ComesBack(zenmo::SocketAddress target) {
  if (IN_MULTICAST(ntohl(target.ip)) || target == context_.own.peer_address()) return true;
  return target.port == context_.own.local_address().port && IsAddressOfThisMachine(target.ip);
}

bool RelayService::IsAddressOfThisMachine(uint32_t ip) {
  if (ntohl(ip) >> 24 == IN_LOOPBACKNET) return true;
  if (IsLongerAgo(own_addresses_read_, kOwnAddressesKept)) {
    own_addresses_read_ = base::TimeTicks::Now();
    own_addresses_.clear();
    for (const NetworkAdapter& adapter : GetNetworkAdapters()) {
      own_addresses_.insert(own_addresses_.end(), adapter.addresses.begin(),
                            adapter.addresses.end());
    }
  }
  return std::ranges::count(own_addresses_, ip) > 0;
}

void RelayService::DropSilentPeers() {
  if (!context_.own.is_reachable()) return;
  std::lock_guard hold(mutex_);
  std::erase_if(peers_, [this](const auto& entry) {
    return IsLongerAgo(entry.second.last_seen, context_.times.peer_silence);
  });
}

void RelayService::Close() {
  std::lock_guard hold(mutex_);
  closed_ = true;
  for (const auto& [user_id, peer] : peers_) context_.Send(peer.address, {RelayDatagram::kClosing});
  peers_.clear();
}

}  // namespace zenmo_network::detail
