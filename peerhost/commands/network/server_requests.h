// Numbered commands that the service sends to servers for its host, and name look-ups.
//
// A request that lacks a member which it needs is dropped without an answer.
#pragma once

#include "peerhost/commands/network/core_answer.h"
#include "peerhost/commands/topic.h"

namespace transfer {

class ServerRequests final : public Topic {
 public:
  using Topic::Topic;

  // Answered by kDNSReply, with "ip" -1 for a name that has no address.
  void AsyncDNSQuery(const Request& request);

  // Each is answered by one kSyncReply, also when the core refuses it.
  void HttpRequestByCommand(const Request& request);
  void HttpRequestWithHostPort(const Request& request);
  void SendServerCommand(const Request& request);
  void ReportIpcStatistics(const Request& request);

  // These wait for nothing. What a server answers comes as kAsyncReply.
  void PostToCommandServer(const Request& request);
  void SendServerCommandWithSerial(const Request& request);
  void SendCommandToHost(const Request& request);

  void NoOperation(const Request&) {}

  // False for the messages that peers exchange. From any thread.
  static bool IsForHost(int32_t command_id);
  // A message that has ended no command of the core.
  void AsyncReply(int32_t command_id, uint64_t serial, const CoreAnswer& answer);

 private:
  // Gets the core's serial and the completion, and tells whether the core took them.
  using StartFn = std::function<zenmo::NetworkError(uint64_t, zenmo_network::CommandCompletion)>;

  uint64_t NewPair(int64_t host_serial);
  void StartAndAnswer(int64_t host_serial, const StartFn& start);
  void SyncReply(uint64_t core_serial, const CoreAnswer& answer);
  void OnAsyncDNSQueryReply(uint64_t core_serial, uint32_t ip, base::TimeTicks received);
};

}  // namespace transfer
