// A host's control of the peer-download test.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class P2PTestControl final : public Topic {
 public:
  using Topic::Topic;

  // "commandID" 0 asks for a test. None is started, since a test asks its peers for blocks
  // without end; the host gets an empty "isp_speed" when there is no hub, and else no answer.
  void HandleP2PDownloadTestControl(const Request& request);
};

}  // namespace transfer
