#include "nettrans/neighbourhood/lan_peer_finder.h"

#include <algorithm>
#include <cstring>
#include <random>

#include "common/little_endian.h"
#include "common/memory_reader.h"
#include "platform/base/numbers.h"
#include "platform/base/settings.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

constexpr size_t kMostPeers = 1024;
constexpr size_t kLargestPacket = 2047;

#pragma pack(push, 1)
struct DiscoveryPacket {
  uint16_t kind;
  int32_t client_version;
  uint32_t user_id;
  uint16_t command_port;
  uint8_t zero;
  char mac_text[17];
  uint8_t terminator;
};
#pragma pack(pop)
static_assert(sizeof(DiscoveryPacket) == 31);

}  // namespace

std::vector<uint16_t> LanPeerFinder::ConfiguredPorts() {
  std::vector<uint16_t> ports;
  for (const std::string& text :
       base::SplitString(base::GetSetting("LAN_PORTS", "8000,9000"), ',')) {
    int port = 0;
    if (base::StringToInt(base::TrimWhitespace(text), &port) && port > 0 && port <= 65535) {
      ports.push_back(static_cast<uint16_t>(port));
    }
  }
  return ports;
}

bool LanPeerFinder::Start(std::vector<uint16_t> ports, std::vector<uint32_t> broadcast_list) {
  Stop();
  std::shared_ptr<UdpSocket> socket = UdpSocket::OpenForBroadcasts(ports);
  if (!socket || !thread_.StartWithOptions({base::MessageLoop::TYPE_IO})) return false;
  socket_ = std::move(socket);
  ports_ = std::move(ports);
  broadcast_list_ = std::move(broadcast_list);
  const MacAddress mac = own_.mac_address();
  mac_text_ = base::StringPrintf("%02x-%02x-%02x-%02x-%02x-%02x", mac[0], mac[1], mac[2], mac[3],
                                 mac[4], mac[5]);
  thread_.task_runner()->PostTask(FROM_HERE, [this] {
    base::MessageLoop::current()->WatchFileDescriptor(
        socket_->descriptor(), base::MessageLoop::WATCH_READ, [this](int) { OnReadable(); });
  });
  Broadcast(kHello);
  return true;
}

void LanPeerFinder::Stop() {
  if (!socket_) return;
  thread_.Stop();  // first, so that no reply follows the goodbye
  Broadcast(kGoodbye);
  socket_ = nullptr;
}

std::vector<LanPeer> LanPeerFinder::GetPeers() const {
  std::vector<LanPeer> peers;
  std::lock_guard hold(mutex_);
  for (const auto& [mac_text, entry] : peers_) peers.push_back(entry.peer);
  std::ranges::shuffle(peers, std::minstd_rand(base::RandInt(1, INT32_MAX)));
  return peers;
}

bool LanPeerFinder::IsLanPeer(uint32_t ip) const {
  std::lock_guard hold(mutex_);
  return std::ranges::any_of(
      peers_, [ip](const auto& known) { return known.second.peer.address.ip == ip; });
}

std::vector<uint8_t> LanPeerFinder::BuildPacket(Kind kind) const {
  DiscoveryPacket packet{kind, own_.client_version(), own_.user_id(), own_.local_address().port};
  mac_text_.copy(packet.mac_text, sizeof(packet.mac_text));
  std::vector<uint8_t> bytes(sizeof(packet));
  zenmo::WriteLittleEndian(bytes.data(), packet);
  return bytes;
}

void LanPeerFinder::Broadcast(Kind kind) const {
  const std::vector<uint8_t> packet = BuildPacket(kind);
  for (const uint32_t ip : broadcast_list_) {
    for (const uint16_t port : ports_) socket_->SendTo({ip, port}, packet);
  }
}

void LanPeerFinder::OnReadable() {
  uint8_t buffer[kLargestPacket];
  zenmo::SocketAddress sender;
  std::span<const uint8_t> bytes;
  if (socket_->ReceiveFrom(buffer, &sender, &bytes) && !bytes.empty()) OnPacket(sender, bytes);
}

void LanPeerFinder::OnPacket(zenmo::SocketAddress sender, std::span<const uint8_t> bytes) {
  DiscoveryPacket packet;
  zenmo::MemoryReader(bytes.data(), bytes.size()).Read(&packet, sizeof(packet));
  const std::string mac_text(packet.mac_text, strnlen(packet.mac_text, sizeof(packet.mac_text)));

  // A broadcast also comes back to its sender.
  const bool is_own = mac_text == mac_text_ && packet.user_id == own_.user_id();
  if (is_own || packet.kind == kGoodbye || packet.kind > kLastThatAdds) return RemovePeer(mac_text);
  AddPeer(mac_text, {packet.user_id, {sender.ip, packet.command_port}});
  if (packet.kind == kHello) socket_->SendTo(sender, BuildPacket(kReply));
}

void LanPeerFinder::AddPeer(const std::string& mac_text, const LanPeer& peer) {
  std::lock_guard hold(mutex_);
  peers_[mac_text] = {peer, ++packets_heard_};
  if (peers_.size() <= kMostPeers) return;
  peers_.erase(
      std::ranges::min_element(peers_, {}, [](const auto& known) { return known.second.heard; }));
}

void LanPeerFinder::RemovePeer(const std::string& mac_text) {
  std::lock_guard hold(mutex_);
  peers_.erase(mac_text);
}

}  // namespace zenmo_network::detail
