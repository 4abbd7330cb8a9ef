#include "nettrans/neighbourhood/alive_watch.h"

#include "nettrans/common/http_url.h"

namespace zenmo_network::detail {

void AliveWatch::Start(uint32_t proxy_ip, const std::string& url, AsyncDns* dns) {
  if (started_.exchange(true)) return;
  if (proxy_ip != 0) return probe_->set_target(proxy_ip);

  const std::string host = ParseHttpUrl(url).host();
  if (host.empty()) return;
  dns->Resolve(
      host,
      [probe = probe_](uint32_t ip) { probe->set_target(ip == AsyncDns::kNoAddress ? 0 : ip); },
      true);
}

std::optional<NetworkStatus> AliveWatch::Poll() {
  const bool is_first = !pause_.IsStarted();
  if (!started_ || (!is_first && !pause_.IsExpired())) return std::nullopt;
  const bool was_alive = probe_->alive();
  const bool alive = probe_->Check();
  probed_ = true;
  pause_.Start(alive ? times_.probe_while_up : times_.probe_while_down);
  if (is_first || alive == was_alive) return std::nullopt;
  return alive ? kNetworkReady : kNetworkLost;
}

}  // namespace zenmo_network::detail
