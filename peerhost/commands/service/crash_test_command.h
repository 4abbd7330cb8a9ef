// Lets a host try out the service's crash handling.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class CrashTest final : public Topic {
 public:
  using Topic::Topic;

  // Does nothing unless the setting CRASH_TEST is 1. Then "command" 1 writes to a bad address,
  // 2 aborts, 4 throws an exception that nobody catches, and 5 runs an illegal instruction.
  void ExceptionTest(const Request& request);
};

}  // namespace transfer
