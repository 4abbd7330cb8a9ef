#include "nettrans/commands/command_poster.h"

#include <utility>

#include "nettrans/diagnostics/command_log.h"

namespace zenmo_network::detail {
namespace {

using zenmo::NetworkError;

constexpr uint32_t kCrc32Datagram = uint32_t{kByUdp} | kWithCrc32;
constexpr uint32_t kCommandByHttp = uint32_t{kByHttp} | kFramedCommand;

}  // namespace

bool CommandPoster::GoesByUdp(uint32_t type_or_command, bool force_udp) const {
  if (type_or_command >> 24 == kByUdp >> 24 || type_or_command == 73) return true;
  return !IsHttp(type_or_command) && (force_udp || planner_->udp_usable());
}

bool CommandPoster::Post(uint32_t type_or_command, zenmo::SocketAddress address, Bytes data,
                         bool force_udp, uint64_t serial,
                         const std::optional<ProxySettings>& proxy) {
  log_->LogPost(address.ip, data);
  const uint64_t fresh_serial = serials_->Next();
  if (!GoesByUdp(type_or_command, force_udp)) {
    return http_->Post({.send_type = type_or_command,
                        .destination = address,
                        .proxy = proxy ? proxy : planner_->proxies().ForOwnClient(),
                        .reuse_key = proxy ? 0 : serial,
                        .caller = {.serial = proxy ? serial : fresh_serial},
                        .body = data});
  }
  const int32_t type =
      TransmissionTypeOf(static_cast<int32_t>(type_or_command), static_cast<int32_t>(data.size()));
  return udp_->Send(static_cast<uint8_t>(type), address, fresh_serial, data);
}

zenmo::SocketAddress CommandPoster::AddressOf(const ServerEntry& server,
                                              uint32_t type_or_command) const {
  return {zenmo::StringToSockAddr(server.host),
          GoesByUdp(type_or_command, false) ? server.udpPort : server.httpPort};
}

NetworkError CommandPoster::PostToFirstServer(int32_t filter_id, int32_t command_id, Bytes data,
                                              uint32_t* ip, int32_t* port) {
  *ip = 0;
  *port = 0;
  const std::vector<ServerEntry> servers = planner_->GetServersForCommand(filter_id, command_id);
  if (servers.empty()) return NetworkError::kNoServer;
  const zenmo::SocketAddress address = AddressOf(servers[0], command_id);
  if (!Post(command_id, address, data, false)) return NetworkError::kSendFailed;
  *ip = address.ip;
  *port = address.port;
  return NetworkError::kOk;
}

bool CommandPoster::PostToServer(int32_t filter_id, int32_t command_id, Bytes data, int32_t index,
                                 int32_t preferred, int32_t* used) {
  int32_t transports[] = {0, 1, 2, 3, 4};
  if (preferred >= 1 && preferred <= 4) std::swap(transports[0], transports[preferred]);
  *used = transports[index >= 2 && index <= 5 ? index - 1 : 0];

  const std::vector<ServerEntry> servers = planner_->GetServersForCommand(filter_id, command_id);
  if (servers.empty()) return false;
  const uint32_t type = *used == 0 ? command_id : *used == 4 ? kCommandByHttp : kCrc32Datagram;
  return Post(type, AddressOf(servers[0], type), data, false);
}

bool CommandPoster::PostToServerAuto(int32_t filter_id, int32_t command_id, Bytes data,
                                     int32_t kind) {
  uint32_t type = kCrc32Datagram;
  if (kind == 0 || kind == 1) {
    type = planner_->MakeSendTypeBase() |
           TransmissionTypeOf(command_id, static_cast<int32_t>(data.size()));
  } else if (kind == 3) {
    type = kCommandByHttp;
  }
  const std::vector<ServerEntry> servers = planner_->GetServersForCommand(filter_id, command_id);
  if (servers.empty()) return false;
  const ServerEntry& server = servers[kind == 2 && servers.size() > 1 ? 1 : 0];
  return Post(type, AddressOf(server, type), data, false);
}

bool CommandPoster::Reply(const RecvPackage& request, Bytes data) {
  if (request.httpVerb != 0) {
    std::lock_guard hold(mutex_);
    return http_->SendResponse(request, reply_headers_, data);
  }
  const uint8_t type = request.protocolVer == kCrc16Frame ? kWithCrc16
                       : request.protocolVer == kFragment ? kInFragments
                                                          : kWithCrc32;
  return Post(uint32_t{kByUdp} | type, request.socket, data, false);
}

void CommandPoster::SetAllowedOrigin(std::string origin) {
  std::lock_guard hold(mutex_);
  reply_headers_ = {{"Access-Control-Allow-Origin", std::move(origin)}};
}

}  // namespace zenmo_network::detail
