#include "nettrans/proxy/proxy_route.h"

#include "nettrans/proxy/system_proxy.h"

namespace zenmo_network::detail {

void ProxyRoute::Choose(const TProxy& proxy) {
  TProxy record = proxy;
  if (proxy.type == kSystemProxy) ReadSystemProxy(&record);
  std::lock_guard hold(mutex_);
  chosen_ = ToProxySettings(record);
  udp_usable_ = proxy.type != kHttpProxy && proxy.type != kSystemProxy;
  relays_udp_ = false;
}

ProxySettings ProxyRoute::chosen() const {
  std::lock_guard hold(mutex_);
  return chosen_;
}

std::optional<ProxySettings> ProxyRoute::ForHttp() const {
  std::lock_guard hold(mutex_);
  if (chosen_.type != kHttpProxy && chosen_.type != kSystemProxy) return std::nullopt;
  return chosen_;
}

std::optional<ProxySettings> ProxyRoute::ForOwnClient() const {
  std::optional<ProxySettings> proxy = ForHttp();
  if (proxy && proxy->address.ip == 0) proxy.reset();
  return proxy;
}

void ProxyRoute::SetAddressOf(const std::string& host, uint32_t ip) {
  std::lock_guard hold(mutex_);
  if (chosen_.host == host) chosen_.address.ip = ip;
}

bool ProxyRoute::udp_usable() const {
  std::lock_guard hold(mutex_);
  return udp_usable_;
}

bool ProxyRoute::relays_udp() const {
  std::lock_guard hold(mutex_);
  return relays_udp_;
}

void ProxyRoute::set_relays_udp(bool relays) {
  std::lock_guard hold(mutex_);
  relays_udp_ = relays;
}

uint32_t ProxyRoute::GetAddressInUse() const {
  const std::optional<ProxySettings> http = ForOwnClient();
  return http ? http->address.ip : relays_udp() ? chosen().address.ip : 0;
}

}  // namespace zenmo_network::detail
