// How a host configures the download engine.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class TransferConfigCommand final : public Topic {
 public:
  using Topic::Topic;

  // Starts from the defaults each time, and has no answer. From here on the engine counts
  // the host's session as active.
  void ApplyTransferConfig(const Request& request);
};

}  // namespace transfer
