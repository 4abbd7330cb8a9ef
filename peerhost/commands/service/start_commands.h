// How a host begins: it greets, starts the network core, and hears what is ready.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class StartCommands final : public Topic {
 public:
  using Topic::Topic;

  // Tells what has become ready before the host came.
  void OnGreeting(const Request& request);
  // The members are the fields of zenmo_network::NetworkConfig.
  void StartNetworkCore(const Request& request);

  // zenmo_network::NetworkStatus, and where the core can be reached. Releases the key
  // manager when the network is ready.
  void SendNetworkStatus(int32_t status);
  void SendP2PReady();
};

}  // namespace transfer
