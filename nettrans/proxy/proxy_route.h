// Tells which proxy a request takes: one answer for commands, the own client, the curl pool
// and the URL requests.
//
// Only what the host has chosen counts. The system's proxy serves a host that chose it.
#pragma once

#include <mutex>
#include <optional>

#include "nettrans/proxy/proxy_settings.h"

namespace zenmo_network::detail {

class AsyncDns;

// From any thread.
class ProxyRoute {
 public:
  // For all requests from now on. The system's proxy is read here.
  void Choose(const TProxy& proxy);
  // Of type kNoProxy when there is nothing to go through.
  ProxySettings chosen() const;

  // What HTTP and HTTPS pass; nothing when they go directly.
  std::optional<ProxySettings> ForHttp() const;
  // The same for the own client, which needs the proxy's address. Without one it goes directly,
  // but what can wait should do so until a look-up of that address has ended.
  std::optional<ProxySettings> ForOwnClient(bool* should_wait = nullptr) const;
  // Unless it is known. Doesn't wait for the answer. The route outlives `dns`.
  void LookUpAddress(AsyncDns* dns);
  // What a look-up has found, or 0. After the first one, those that fail change nothing.
  void SetAddressOf(const std::string& host, uint32_t ip);
  // For one where nobody answers. True when it was in use: the next look-up is a first one again.
  bool LeaveAddress(const std::string& host, uint32_t ip);

  // False for a host that chose an HTTP proxy or the system's, also when there is none.
  bool udp_usable() const;
  // Whether datagrams pass the SOCKS5 proxy.
  bool relays_udp() const;
  void set_relays_udp(bool relays);

  // Where all traffic goes; 0 without a proxy.
  uint32_t GetAddressInUse() const;

 private:
  mutable std::mutex mutex_;
  ProxySettings chosen_;
  bool looked_up_ = false;
  bool udp_usable_ = true;
  bool relays_udp_ = false;
};

}  // namespace zenmo_network::detail
