#include "nettrans/commands/command_planner.h"

#include <algorithm>

#include "nettrans/udp/udp_client.h"

namespace zenmo_network::detail {
namespace {

constexpr int32_t kSendTypes = 0x70000000;  // ids from here on are send types

constexpr int32_t kUdpAttemptMs = 3000;
constexpr int32_t kHttpAttemptMs = 6000;

std::atomic<int32_t> transmission_override{0};
std::atomic<zenmo::SocketAddress> last_command_35_source{};

template <size_t count>
bool IsOneOf(int32_t id, const int32_t (&ids)[count]) {
  return std::find(ids, ids + count, id) != ids + count;
}

bool GoesByUdpOnly(int32_t command_id) { return IsOneOf(command_id, {60, 73, 128}); }

CommandAttempt UdpAttempt(const ServerEntry& server, uint32_t send_type) {
  return {server.group, send_type, kUdpAttemptMs, server.host, server.headerHost, server.udpPort};
}

CommandAttempt HttpAttempt(const ServerEntry& server, uint32_t send_type) {
  return {server.group, send_type, kHttpAttemptMs, server.host, server.headerHost, server.httpPort};
}

}  // namespace

int32_t TransmissionTypeOf(int32_t command_id, int32_t length) {
  if (command_id >= kSendTypes) return command_id & 0xFF;
  if (command_id == 122 && length > 30720) return kNotByUdp;
  if (transmission_override != 0 && IsOneOf(command_id, {96, 100})) return kNotByUdp;
  if (IsLargeCommand(command_id) || length > 1400) return kInFragments;
  return IsOneOf(command_id, {11, 15, 41, 43, 46}) ? kWithCrc16 : kWithCrc32;
}

int32_t ClassOfCommand(int32_t command_id) {
  if (command_id >= kSendTypes) return command_id & 0xFF;
  return IsOneOf(command_id, {73, 128}) ? 0 : 1;
}

bool IsLargeCommand(int32_t command_id) {
  return IsOneOf(command_id, {13, 32, 35, 65, 72, 77, 82, 94, 95, 96, 100, 122, 123, 126, 134,
                              kSendTypes | kInFragments});
}

void SetTransmissionOverride(int32_t value) { transmission_override = value; }

void CommandPlanner::OnCommand35(zenmo::SocketAddress sender) const {
  if (servers_->HasServer(35, sender.ip)) last_command_35_source = sender;
}

std::vector<ServerEntry> CommandPlanner::GetServersForCommand(int32_t filter_id,
                                                              int32_t command_id) const {
  std::vector<ServerEntry> servers =
      servers_->GetServersForCommand(command_id, static_cast<uint32_t>(filter_id));
  const zenmo::SocketAddress source = last_command_35_source;
  if (command_id == 35 && source.ip != 0 && !servers.empty()) {
    servers[0].host = zenmo::SockAddrToString(source.ip);
    servers[0].udpPort = source.port;
  }
  return servers;
}

int32_t CommandPlanner::GetTryCount(int32_t command_id) const {
  const int32_t count = static_cast<int32_t>(GetServersForCommand(0, command_id).size());
  if (count == 0) return 0;
  if (GoesByUdpOnly(command_id)) return 2 * count;
  return 3 * count + (udp_usable() ? 0 : 1);
}

uint32_t CommandPlanner::MakeSendTypeBase() const {
  if (udp_usable()) return kByUdp | (proxies_->relays_udp() ? uint32_t{kThroughProxy} : 0);
  const std::optional<ProxySettings> proxy = proxies_->ForOwnClient();
  if (!proxy) return kByHttp;
  return kByHttp | kThroughProxy | (proxy->type == kSystemProxy ? uint32_t{kBySystemProxy} : 0);
}

std::vector<CommandAttempt> CommandPlanner::BuildAttemptPlan(int32_t filter_id, int32_t command_id,
                                                             int32_t length) const {
  const uint32_t udp_type = TransmissionTypeOf(command_id, length);
  const uint32_t http_type = ClassOfCommand(command_id);
  const uint32_t base = MakeSendTypeBase();
  const std::vector<ServerEntry> servers = GetServersForCommand(filter_id, command_id);

  std::vector<CommandAttempt> plan;
  for (const ServerEntry& server : servers) {
    const bool has_udp =
        udp_type != 0 && server.udpPort != 0 && zenmo::StringToSockAddr(server.host) != 0;
    if (GoesByUdpOnly(command_id)) {
      plan.insert(plan.end(), 2, UdpAttempt(server, kByUdp | udp_type));
    } else if (!IsHttp(base)) {
      if (has_udp) plan.insert(plan.end(), 2, UdpAttempt(server, base | udp_type));
      if (http_type != 0 && server.httpPort != 0) {
        plan.push_back(HttpAttempt(server, kByHttp | http_type));
      }
    } else if (http_type != 0) {
      plan.insert(plan.end(), 2, HttpAttempt(server, base | http_type));
      if (has_udp) plan.push_back(UdpAttempt(server, kByUdp | udp_type));
    }
  }
  if (IsHttp(base) && !GoesByUdpOnly(command_id) && udp_type != 0 && !servers.empty()) {
    const zenmo::SocketAddress gateway = http_gateway_;
    plan.push_back({0, base | http_type, kHttpAttemptMs, zenmo::SockAddrToString(gateway.ip),
                    servers[0].headerHost, gateway.port});
  }
  return plan;
}

CommandAttempt CommandPlanner::PlanForAddress(zenmo::SocketAddress address, int32_t command_id,
                                              int32_t length) const {
  ServerEntry server;
  server.host = zenmo::SockAddrToString(address.ip);
  server.udpPort = address.port;
  server.httpPort = address.port;
  const uint32_t udp_type = TransmissionTypeOf(command_id, length);
  const uint32_t base = GoesByUdpOnly(command_id) ? kByUdp : MakeSendTypeBase();
  if (!IsHttp(base) && udp_type != 0) return UdpAttempt(server, base | udp_type);
  return HttpAttempt(server, base | kByHttp | ClassOfCommand(command_id));
}

}  // namespace zenmo_network::detail
