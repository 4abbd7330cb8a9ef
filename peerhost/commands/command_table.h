// Which handler serves which message of the host.
#pragma once

#include "peerhost/commands/request.h"
#include "peerhost/core/network_core.h"
#include "peerhost/include/message_types.h"

namespace transfer {

struct Topics;

// Drops a message that has no row, or whose row needs an object that the core lacks.
void DispatchCommand(MessageId id, const Request& request, const NetworkCore& core, Topics* topics);

}  // namespace transfer
