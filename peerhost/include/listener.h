// What a channel tells its owner.
#pragma once

#include <cstdint>

#include "peerhost/include/message.h"

namespace IPC {

// Called on the thread of the channel's loop. The channel must outlive the call,
// but may be closed in it.
class Listener {
 public:
  // The message ends with the call.
  virtual void OnMessageReceived(const Message& message) = 0;
  virtual void OnChannelConnected(int32_t /*peer_pid*/) {}
  // Once, when the channel has failed. It is closed by then.
  virtual void OnChannelError() {}
  // The listener has just marked this message as unreadable.
  virtual void OnBadMessageReceived(const Message& /*message*/) {}

 protected:
  ~Listener() = default;
};

}  // namespace IPC
