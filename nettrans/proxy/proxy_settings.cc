#include "nettrans/proxy/proxy_settings.h"

#include "platform/base/encodings.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {

ProxySettings ToProxySettings(const TProxy& proxy) {
  ProxySettings settings;
  if (proxy.host.empty() || proxy.port <= 0 || proxy.port > 65535) return settings;
  settings.type = proxy.type;
  settings.host = base::WideToUTF8(proxy.host);
  settings.user = base::WideToUTF8(proxy.user);
  settings.password = base::WideToUTF8(proxy.password);
  const bool is_own = base::EqualsIgnoreCase(settings.host, "localhost");
  settings.address = {zenmo::StringToSockAddr(is_own ? "127.0.0.1" : settings.host),
                      static_cast<uint16_t>(proxy.port)};
  return settings;
}

}  // namespace zenmo_network::detail
