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
#include "nettrans/commands/url_request.h"
#include "nettrans/common/send_type.h"
#include "nettrans/include/network_callbacks.h"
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

struct CommandPackage {
  enum Audience {
    kCaller,  // waits: without a buffer or an observer only for the send
    kCompletion,
    kNobody,  // it is sent once
  };

  uint64_t serial = 0;
  int32_t filterID = 0;
  int32_t commandID = 0;
  uint16_t commandTag = 0;  // the command whose server group a reply recommends, or 0
  // None for a command to the servers of the lists. With it the commandID is a send type.
  std::optional<UrlRequest> urlRequest;

  std::span<const uint8_t> data;  // in dataCopy, or with the caller that waits
  std::vector<uint8_t> dataCopy;
  std::span<uint8_t> replyBuffer;  // of the caller that waits, who may have none
  int32_t replyLength = 0;         // also of a reply that didn't fit

  Audience audience = kCaller;       // of its end
  CommandCompletion serialResultFn;  // of a command, also of one in a URL request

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
  std::optional<ProxySettings> proxy;                // that the attempt passes by HTTP
  std::set<uint32_t> recipients;                     // where its tries went
  std::vector<std::shared_ptr<HttpTicket>> tickets;  // one for each send by HTTP

  // Makes the payload the package's own.
  void KeepData() {
    dataCopy.assign(data.begin(), data.end());
    data = dataCopy;
  }

  // Whether its last try went by this connection.
  bool IsCarriedBy(uint64_t key) const {
    return key != 0 && !tickets.empty() && tickets.back()->key == key;
  }
  bool OwnsConnection(uint64_t key) const {
    return std::ranges::any_of(
        tickets, [key](const auto& ticket) { return ticket->key == key && !ticket->abandoned; });
  }

  // Those of a command stay open: a late reply still counts, or reaches the receivers.
  void CloseConnections() {
    if (!urlRequest) return;
    for (const auto& ticket : tickets) ticket->abandoned = true;
  }
};

}  // namespace zenmo_network::detail
