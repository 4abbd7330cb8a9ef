// The role of a relay: keeps up to ten registered peers, and forwards to them and to
// whatever address a datagram names. Anybody may use it.
#pragma once

#include <map>
#include <mutex>
#include <vector>

#include "nettrans/neighbourhood/relay/relay_context.h"

namespace zenmo_network::detail {

// From any thread. Every client answers registrations and forwards to addresses; only a
// reachable one forwards to users and forgets silent peers.
class RelayService {
 public:
  explicit RelayService(RelayContext& context) : context_(context) {}

  // Moves a user who is known to the sender's address. An eleventh one gets no answer.
  void OnRegister(zenmo::SocketAddress sender, uint32_t user_id);
  void OnKeepAlive(uint32_t user_id);

  // `bytes` are the whole datagram, which goes on unchanged in a new frame. The sender of
  // one for a user gets a receipt.
  void ForwardToUser(zenmo::SocketAddress sender, const RelayDatagram& datagram,
                     std::span<const uint8_t> bytes);
  void ForwardToAddress(zenmo::SocketAddress target, std::span<const uint8_t> bytes);

  void DropSilentPeers();
  // Tells the peers to move on, and takes no new ones.
  void Close();

 private:
  struct RelayPeer {
    zenmo::SocketAddress address;
    base::TimeTicks last_seen;
  };

  // These hold the lock.
  bool Forward(zenmo::SocketAddress target, std::span<const uint8_t> bytes);
  bool ComesBack(zenmo::SocketAddress target);
  bool IsAddressOfThisMachine(uint32_t ip);

  RelayContext& context_;

  std::mutex mutex_;
  bool closed_ = false;
  std::map<uint32_t, RelayPeer> peers_;  // by user id
  std::vector<uint32_t> own_addresses_;
  base::TimeTicks own_addresses_read_;
};

}  // namespace zenmo_network::detail
