// What the neighbourhood needs of the rest of the network core.
#pragma once

#include <functional>
#include <span>

#include "nettrans/commands/command_planner.h"
#include "nettrans/commands/command_poster.h"
#include "nettrans/commands/command_sender.h"
#include "nettrans/commands/message_observers.h"
#include "nettrans/commands/serial_source.h"
#include "nettrans/udp/udp_client.h"

namespace zenmo_network::detail {

// None is owned; all outlive the neighbourhood.
struct CoreParts {
  const std::atomic<int32_t>* client_version;
  SerialSource* serials;
  UdpClient* udp;
  const CommandPlanner* planner;
  CommandPoster* poster;
  CommandSender* sender;
  MessageObservers* observers;
  // Started, and not asked to stop.
  std::function<bool()> is_running;
  // Takes a message as if it had just arrived.
  std::function<void(RecvPackage message)> receive;

  // In the frame with the short checksum, like all that relays and NAT probes send.
  bool PostDatagram(zenmo::SocketAddress to, std::span<const uint8_t> payload) const {
    return poster->Post(uint32_t{kByUdp} | kWithCrc16, to, payload, false);
  }
};

}  // namespace zenmo_network::detail
