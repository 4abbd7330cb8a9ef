// A numbered command on its way to the servers, and the attempts that it gets.
#pragma once

#include <cstdint>
#include <deque>
#include <span>
#include <string>
#include <vector>

#include "common/socket_address.h"
#include "nettrans/include/network_callbacks.h"
#include "platform/base/time.h"

namespace zenmo_network::detail {

// How one attempt travels. The low byte is the transmission type of a datagram,
// or 1 for a command that HTTP carries.
enum SendType : uint32_t {
  kByUdp = 0x70000000,
  kByHttp = 0x71000000,
  kThroughProxy = 0x200,
  kBySystemProxy = 0x8000,
};
inline bool IsHttp(uint32_t send_type) { return send_type >> 24 == kByHttp >> 24; }

struct CommandAttempt {
  enum State { kNotSent, kResolving, kSent };

  int32_t group = 0;  // of the server, within its service
  uint32_t sendType = 0;
  int32_t timeoutMs = 0;  // until the next attempt starts
  std::string host;       // an address, or for HTTP also a name
  std::string headerHost;
  uint16_t port = 0;
  State state = kNotSent;
};

// The attempts still to run, and the clock of the one that runs.
class AttemptQueue {
 public:
  void Append(CommandAttempt attempt) { attempts_.push_back(std::move(attempt)); }

  // Restarts the clock; false when there is none left.
  bool PopNext(CommandAttempt* attempt) {
    if (attempts_.empty()) return false;
    *attempt = std::move(attempts_.front());
    attempts_.pop_front();
    started_ = base::TimeTicks::Now();
    return true;
  }

  bool IsAttemptExpired(int32_t ms) const {
    return started_.is_null() || (base::TimeTicks::Now() - started_).InMilliseconds() > ms;
  }

 private:
  std::deque<CommandAttempt> attempts_;
  base::TimeTicks started_;
};

// Who hears of the end:
//   a caller that waits        async off; without a buffer it waits for the send only
//   a completion               async and callbackOnEnd
//   nobody, it is sent once    async alone
struct CommandPackage {
  uint64_t serial = 0;
  int32_t filterID = 0;
  int32_t commandID = 0;
  uint16_t commandTag = 0;  // the command whose server group a reply recommends, or 0

  std::span<const uint8_t> data;  // in dataCopy, or with the caller that waits
  std::vector<uint8_t> dataCopy;
  std::span<uint8_t> replyBuffer;  // of the caller that waits, who may have none
  int32_t replyLength = 0;         // also of a reply that didn't fit

  bool async = false;
  bool callbackOnEnd = false;
  CommandCompletion serialResultFn;

  int32_t timeoutMs = 0;  // -1 is the default, 0 none
  base::TimeTicks startTime;
  zenmo::NetworkError errorCode = zenmo::NetworkError::kOk;
  // Of an HTTP answer; -1 for an attempt at a host that is none, -2 for one whose
  // name has no address.
  int32_t responseCode = 0;

  AttemptQueue plan;
  CommandAttempt attempt;
  int32_t tryNumber = 0;
  std::string hostName;  // while the attempt's host is looked up
  zenmo::SocketAddress destServer;

  // Makes the payload the package's own.
  void KeepData() {
    dataCopy.assign(data.begin(), data.end());
    data = dataCopy;
  }
};

}  // namespace zenmo_network::detail
