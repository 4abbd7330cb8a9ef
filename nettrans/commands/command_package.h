// A numbered command or a URL request on its way, and the attempts that it gets.
#pragma once

#include <algorithm>
#include <cstdint>
#include <deque>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "common/socket_address.h"
#include "nettrans/common/send_type.h"
#include "nettrans/include/network_callbacks.h"
#include "nettrans/own_http/outgoing_request.h"
#include "platform/base/time.h"

namespace zenmo_network::detail {

struct CommandAttempt {
  enum State { kNotSent, kResolving, kSent, kFinished };

  int32_t group = 0;  // of the server, within its service
  uint32_t sendType = 0;
  int32_t timeoutMs = 0;  // until the next attempt starts; 0 is no limit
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
    return started_.is_null() ||
           (ms != 0 && (base::TimeTicks::Now() - started_).InMilliseconds() > ms);
  }
  bool empty() const { return attempts_.empty(); }

 private:
  std::deque<CommandAttempt> attempts_;
  base::TimeTicks started_;
};

// The part of an HTTP request that a redirect changes.
struct HttpContent {
  std::string url;     // empty for a command
  uint16_t port = 80;  // that goes with the name of the host
  HttpPairs parameters;
  HttpPairs headers;
  std::optional<HttpUpload> upload;
  uint64_t sessionID = 0;  // the connection to use again
  int32_t redirects = 0;
};

// A request for "/" of the host that only shows whether the proxy works.
struct ProxyProbe {
  ProxySettings proxy;
  std::string host;
};

// Who hears of the end:
//   a caller that waits        async off; without a buffer or an observer, for the send only
//   a completion               async and callbackOnEnd
//   nobody, it is sent once    async alone
struct CommandPackage {
  uint64_t serial = 0;
  int32_t filterID = 0;
  int32_t commandID = 0;
  uint16_t commandTag = 0;  // the command whose server group a reply recommends, or 0
  // False for a URL request, whose commandID is its send type. It takes plain bodies, and
  // doesn't wait out an attempt that has failed.
  bool destIsServer = true;

  HttpContent askedFor;  // every attempt starts from it
  HttpContent http;      // of the attempt that runs
  std::optional<ProxyProbe> probe;

  std::span<const uint8_t> data;  // in dataCopy, or with the caller that waits
  std::vector<uint8_t> dataCopy;
  std::span<uint8_t> replyBuffer;  // of the caller that waits, who may have none
  int32_t replyLength = 0;         // also of a reply that didn't fit

  bool async = false;
  bool callbackOnEnd = false;
  // The first of these three that is there hears of the end.
  CommandCompletion serialResultFn;
  HttpCompletion resultFn;
  scoped_refptr<nettrans::HttpStreamReceiver> observer;

  int32_t timeoutMs = 0;  // -1 is the default, 0 none
  base::TimeTicks startTime;
  zenmo::NetworkError errorCode = zenmo::NetworkError::kOk;
  // Of an HTTP answer; -1 for an attempt at a host that is none, -2 for one whose
  // name has no address.
  int32_t responseCode = 0;

  AttemptQueue plan;
  CommandAttempt attempt;
  int32_t tryNumber = 0;
  uint32_t sendType = 0;  // of the last send
  std::string hostName;   // while the attempt's host is looked up
  zenmo::SocketAddress destServer;
  std::set<uint32_t> recipients;                     // where its tries went
  std::vector<std::shared_ptr<HttpTicket>> tickets;  // one for each send by HTTP

  // Makes the payload the package's own.
  void KeepData() {
    dataCopy.assign(data.begin(), data.end());
    data = dataCopy;
  }

  bool OwnsConnection(uint64_t key) const {
    return std::ranges::any_of(
        tickets, [key](const auto& ticket) { return ticket->key == key && !ticket->abandoned; });
  }

  // Those of a command stay open: a late reply still counts, or reaches the receivers.
  void CloseConnections() {
    if (destIsServer) return;
    for (const auto& ticket : tickets) ticket->abandoned = true;
  }
};

}  // namespace zenmo_network::detail
