// Sends payloads once, without a command that waits for the answer.
#pragma once

#include <span>

#include "nettrans/commands/command_planner.h"
#include "nettrans/commands/serial_source.h"
#include "nettrans/own_http/http_client.h"
#include "nettrans/udp/udp_client.h"

namespace zenmo_network::detail {

class CommandLog;

// From any thread. Everything is false when nothing could be sent.
class CommandPoster {
 public:
  using Bytes = std::span<const uint8_t>;

  CommandPoster(UdpClient* udp, HttpClient* http, const CommandPlanner* planner,
                SerialSource* serials, CommandLog* log)
      : udp_(udp), http_(http), planner_(planner), serials_(serials), log_(log) {}

  // By a send type, or by the way that suits the command id. The last two count for HTTP:
  // with a proxy the answer carries the serial, without one the serial names a connection
  // to use again.
  bool Post(uint32_t type_or_command, zenmo::SocketAddress address, Bytes data, bool force_udp,
            uint64_t serial = 0, const std::optional<ProxySettings>& proxy = std::nullopt);

  // To the first server of the command; tells where to, 0 and 0 for nowhere.
  zenmo::NetworkError PostToFirstServer(int32_t filter_id, int32_t command_id, Bytes data,
                                        uint32_t* ip, int32_t* port);
  // By one of five transports: 0 suits the command, 1 to 3 are UDP, 4 is HTTP. The
  // first `index` takes the preferred one, 2 to 5 take the others in turn.
  bool PostToServer(int32_t filter_id, int32_t command_id, Bytes data, int32_t index,
                    int32_t preferred, int32_t* used);
  // By a kind of way: 0 and 1 suit the command, 2 is UDP to the second server, 3 is
  // HTTP, any other one UDP.
  bool PostToServerAuto(int32_t filter_id, int32_t command_id, Bytes data, int32_t kind);

  // Answers a message of a peer in the frame that it came in.
  bool Reply(const RecvPackage& request, Bytes data);
  // The Access-Control-Allow-Origin of those answers that go by HTTP.
  void SetAllowedOrigin(std::string origin);

 private:
  bool GoesByUdp(uint32_t type_or_command, bool force_udp) const;
  zenmo::SocketAddress AddressOf(const ServerEntry& server, uint32_t type_or_command) const;

  UdpClient* const udp_;
  HttpClient* const http_;
  const CommandPlanner* const planner_;
  SerialSource* const serials_;
  CommandLog* const log_;

  std::mutex mutex_;
  HttpPairs reply_headers_;
};

}  // namespace zenmo_network::detail
