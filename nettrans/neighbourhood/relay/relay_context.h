// What the two roles of the relay client share.
#pragma once

#include "nettrans/neighbourhood/core_parts.h"
#include "nettrans/neighbourhood/neighbourhood_times.h"
#include "nettrans/neighbourhood/own_identity.h"
#include "nettrans/neighbourhood/relay/relay_datagrams.h"
#include "nettrans/neighbourhood/relay/relay_statistics.h"

namespace zenmo_network::detail {

struct RelayContext {
  // With this user as its sender. False when it is too long or can't be sent.
  bool Send(zenmo::SocketAddress to, RelayDatagram datagram) const {
    datagram.sender_user = own.user_id();
    const std::vector<uint8_t> bytes = datagram.Build();
    return !bytes.empty() && core.PostDatagram(to, bytes);
  }

  const CoreParts& core;
  const OwnIdentity& own;
  const NeighbourhoodTimes& times;
  RelayStatistics statistics;
};

}  // namespace zenmo_network::detail
