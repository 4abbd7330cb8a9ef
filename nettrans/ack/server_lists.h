// The lists that the configuration service publishes.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "nettrans/include/server_entry.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {

// Servers that can stand in for each other.
using ServerGroup = std::vector<ServerItemInfo>;

// Services with a role of their own.
inline constexpr int32_t kConfigurationService = 10000;  // its duration is the update interval
inline constexpr int32_t kDomainPriorityService = 10002;
inline constexpr int32_t kDisasterRecoveryService = 999;
inline constexpr int32_t kHttpGatewayService = 1024;

// Finds a host in any case. The lists keep its name as they got it.
struct HostLess {
  bool operator()(const std::string& a, const std::string& b) const {
    return base::CompareIgnoreCase(a, b) < 0;
  }
};

struct DomainAlias {
  std::string url;
  std::string urlAlias;
};

using DomainPlans = std::map<std::string, std::vector<ServerGroup>, HostLess>;

struct ServiceList {
  int32_t serverId = 0;
  int32_t version = 0;
  uint32_t duration = 0;             // seconds
  std::vector<DomainAlias> domains;  // that disaster recovery serves
  std::vector<ServerGroup> groups;
  DomainPlans domainPlans;  // of the domain-priority service
};
using ServiceLists = std::map<int32_t, ServiceList>;

// Other names that a URL's host can be reached by.
struct UrlHostEntry {
  std::string hostKey;
  uint32_t version = 0;
  std::vector<std::string> urlHosts;
};
using UrlHostMap = std::map<std::string, UrlHostEntry, HostLess>;

}  // namespace zenmo_network::detail
