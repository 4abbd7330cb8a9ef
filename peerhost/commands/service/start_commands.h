// How a host begins: it greets, starts the network core, and hears what is ready.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class StartCommands final : public Topic {
 public:
  using Topic::Topic;

  // Tells what has become ready before the host came.
  void OnGreeting(const Request& request);
  // The members are the fields of zenmo_network::NetworkConfig. Songs are shared in the name of
  // its "userID". A host that finds the core running hears what is ready, as the first one did.
  void StartNetworkCore(const Request& request);

  // zenmo_network::NetworkStatus, and where the core can be reached. Releases the key
  // manager when the network is ready.
  void SendNetworkStatus(int32_t status);
  void SendP2PReady();

 private:
  bool knows_status_ = false;
};

}  // namespace transfer
