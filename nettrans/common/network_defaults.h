// What the network core starts from: the hosts come from settings, and an entry
// whose setting is empty is left out.
#pragma once

#include <string>
#include <vector>

#include "nettrans/include/server_entry.h"

namespace zenmo_network::detail {

inline constexpr wchar_t kFlashRequest[] = L"<policy-file-request/>";
// Lets the pages of this machine and those of SERVICE_DOMAIN connect.
std::wstring DefaultFlashResponse();

// The configuration service, CONFIGURATION_HOST, and behind it the addresses of
// FALLBACK_SERVERS, separated by commas. A ":port" of the former stays a part of its host.
std::vector<ServerItemInfo> ConfigurationServers();
inline bool IsFallbackServer(const ServerItemInfo& server) { return server.httpPort != 0; }

}  // namespace zenmo_network::detail
