// How a request to a server ends.
#pragma once

#include <cstdint>

namespace zenmo {

enum class NetworkError : int32_t {
  kOk = 0,  // also: queued, and the completion will tell
  kSendFailed = 2,
  kTimedOut = 3,  // or no server left to try
  kNoServer = 5,
  kReplyTooLong = 6,  // the first part is there; INetwork::TakeCommandReply has all of it
  kNotRunning = 7,    // not started, stopping or stopped
  kHttpStatus = 8,    // answered with 400 or more
  kHttpFailed = 9,    // no whole answer, or an upload that failed
  kCancelled = 10,
  kBadUrl = 12,  // or another request that can't be written
};

}  // namespace zenmo
