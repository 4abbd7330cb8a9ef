#include "nettrans/common/network_defaults.h"

#include "common/socket_address.h"
#include "platform/base/encodings.h"
#include "platform/base/settings.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {

std::wstring DefaultFlashResponse() {
  const std::wstring domain = base::UTF8ToWide(base::GetSetting("SERVICE_DOMAIN", ""));
  std::wstring policy = L"<?xml version=\"1.0\"?><cross-domain-policy>";
  if (!domain.empty()) {
    policy += L"<allow-access-from domain=\"*." + domain + L"\" to-ports=\"*\"/>";
  }
  return policy + L"<allow-access-from domain=\"localhost\" to-ports=\"*\"/></cross-domain-policy>";
}

std::vector<ServerItemInfo> ConfigurationServers() {
  std::vector<ServerItemInfo> servers;
  const std::string host = base::GetSetting("CONFIGURATION_HOST", "");
  if (!host.empty()) servers.push_back({host, host, 0, 0, 0});
  for (const std::string& part : base::SplitString(base::GetSetting("FALLBACK_SERVERS", ""), ',')) {
    const std::string address = base::TrimWhitespace(part);
    if (zenmo::StringToSockAddr(address) != 0) servers.push_back({address, address, 0, 80, 0});
  }
  return servers;
}

}  // namespace zenmo_network::detail
