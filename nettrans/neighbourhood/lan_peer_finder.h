// Finds the other clients of the local networks: says hello by broadcast, answers the
// hellos of others, and says goodbye at the end.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "nettrans/neighbourhood/own_identity.h"
#include "nettrans/udp/udp_socket.h"
#include "platform/base/thread.h"

namespace zenmo_network::detail {

// Another client, as a source of downloads.
struct LanPeer {
  uint32_t user_id = 0;
  zenmo::SocketAddress address;  // with the port of its commands
  uint16_t source_kind = 3;      // "from the LAN"

  bool operator==(const LanPeer&) const = default;
};

// Start and Stop belong to the owner; the rest may come from any thread.
//
// Peers are known by their MAC address and never age out. Anybody can invent some, so
// beyond 1024 the one heard longest ago gives way.
class LanPeerFinder {
 public:
  // The setting LAN_PORTS.
  static std::vector<uint16_t> ConfiguredPorts();

  // The identity outlives the finder.
  explicit LanPeerFinder(const OwnIdentity& own) : own_(own) {}
  ~LanPeerFinder() { Stop(); }

  // Listens on the first free port, and sends to all ports of all the addresses. False,
  // with nothing sent, when no port is free.
  bool Start(std::vector<uint16_t> ports, std::vector<uint32_t> broadcast_list);
  // The peers stay known.
  void Stop();

  // In random order.
  std::vector<LanPeer> GetPeers() const;
  bool IsLanPeer(uint32_t ip) const;

 private:
  enum Kind : uint16_t { kHello = 0, kReply = 1, kGoodbye = 2, kLastThatAdds = 4 };

  struct Entry {
    LanPeer peer;
    uint64_t heard = 0;  // higher for later
  };

  std::vector<uint8_t> BuildPacket(Kind kind) const;
  void Broadcast(Kind kind) const;

  // On the finder's thread.
  void OnReadable();
  void OnPacket(zenmo::SocketAddress sender, std::span<const uint8_t> bytes);
  void AddPeer(const std::string& mac_text, const LanPeer& peer);
  void RemovePeer(const std::string& mac_text);

  const OwnIdentity& own_;

  // Unchanged while the thread runs.
  std::vector<uint16_t> ports_;
  std::vector<uint32_t> broadcast_list_;
  std::string mac_text_;
  std::shared_ptr<UdpSocket> socket_;
  base::Thread thread_{"LanPeerFinder"};

  mutable std::mutex mutex_;
  std::map<std::string, Entry> peers_;  // by MAC text
  uint64_t packets_heard_ = 0;
};

}  // namespace zenmo_network::detail
