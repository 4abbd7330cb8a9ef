// Decides which servers get a command, by which way, how often.
#pragma once

#include <atomic>
#include <vector>

#include "nettrans/ack/servers.h"
#include "nettrans/commands/command_package.h"
#include "nettrans/proxy/proxy_route.h"

namespace zenmo_network::detail {

// The transmission type of a command's datagrams (see UdpClient), 0 for one that
// doesn't go by UDP. An id of 0x70000000 or more is a send type and tells it
// itself.
int32_t TransmissionTypeOf(int32_t command_id, int32_t length);
// 1 for a command that HTTP can carry, else 0; for a send type its low byte.
int32_t ClassOfCommand(int32_t command_id);
// Commands that always travel in fragments.
bool IsLargeCommand(int32_t command_id);
// For the whole process: commands 96 and 100 don't go by UDP.
void SetTransmissionOverride(int32_t value);

// From any thread.
class CommandPlanner {
 public:
  // Neither is owned.
  CommandPlanner(const Servers* servers, const ProxyRoute* proxies)
      : servers_(servers), proxies_(proxies) {}

  const ProxyRoute& proxies() const { return *proxies_; }
  bool udp_usable() const { return proxies_->udp_usable(); }
  // The server that takes commands for all others when UDP can't be used.
  void SetHttpGateway(zenmo::SocketAddress gateway) { http_gateway_ = gateway; }
  bool has_http_gateway() const { return http_gateway_.load().port != 0; }
  // Where the next command 35 goes: the server that sent one last. Anybody can
  // send one, so only listed servers count.
  void OnCommand35(zenmo::SocketAddress sender) const;

  std::vector<ServerEntry> GetServersForCommand(int32_t filter_id, int32_t command_id) const;
  int32_t GetTryCount(int32_t command_id) const;

  // For the way that is open: UDP or HTTP, and whether through a proxy.
  uint32_t MakeSendTypeBase() const;

  // All attempts in their order; none without a server.
  std::vector<CommandAttempt> BuildAttemptPlan(int32_t filter_id, int32_t command_id,
                                               int32_t length) const;
  // The one attempt at a server that the caller names.
  CommandAttempt PlanForAddress(zenmo::SocketAddress address, int32_t command_id,
                                int32_t length) const;

 private:
  const Servers* const servers_;
  const ProxyRoute* const proxies_;
  std::atomic<zenmo::SocketAddress> http_gateway_{};
};

}  // namespace zenmo_network::detail
