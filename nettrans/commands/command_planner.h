// Decides which servers get a command, by which way, how often.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <vector>

#include "nettrans/ack/servers.h"
#include "nettrans/commands/command_package.h"
#include "nettrans/common/proxy_settings.h"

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
  explicit CommandPlanner(const Servers* servers) : servers_(servers) {}

  // What the proxy settings allow.
  void SetRoute(bool udp_usable, bool use_proxy);
  bool udp_usable() const { return udp_usable_; }
  // The one that kBySystemProxy means; of type kNoProxy when the system has none.
  void SetSystemProxy(const ProxySettings& proxy);
  ProxySettings system_proxy() const;
  bool has_system_proxy() const { return system_proxy().type != kNoProxy; }
  // The configured one, or the system's when that is what is configured.
  void SetEffectiveProxy(const ProxySettings& proxy);
  // What an HTTP request of this send type goes through.
  std::optional<ProxySettings> HttpProxyFor(uint32_t send_type) const;
  // The address that all traffic passes while a proxy is in use: the proxy's, or else the
  // gateway's. 0 without a proxy.
  uint32_t GetProxyAddressInUse() const;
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
  std::atomic<bool> udp_usable_{true};
  std::atomic<bool> use_proxy_{false};
  std::atomic<zenmo::SocketAddress> http_gateway_{};
  mutable std::mutex proxies_mutex_;
  ProxySettings system_proxy_;
  ProxySettings effective_proxy_;
};

}  // namespace zenmo_network::detail
