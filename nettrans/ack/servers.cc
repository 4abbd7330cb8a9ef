#include "nettrans/ack/servers.h"

#include <algorithm>
#include <random>

#include "common/socket_address.h"
#include "nettrans/ack/command_service_table.h"
#include "nettrans/common/core_log.h"
#include "nettrans/common/http_url.h"

namespace zenmo_network::detail {
namespace {

// Each name of a host gets its own copy of the servers, and the lists come from outside.
constexpr size_t kMostNames = 16;
constexpr size_t kLongestName = 255;
constexpr size_t kMostGroups = 32;
constexpr size_t kMostServersInGroup = 32;

// `name` is the host that they are asked for.
std::vector<ServerGroup> FirstServersOf(const std::vector<ServerGroup>& groups,
                                        const std::string& name) {
  std::vector<ServerGroup> first;
  for (const ServerGroup& group : groups) {
    if (first.size() == kMostGroups) break;
    first.emplace_back(group.begin(), group.begin() + std::min(group.size(), kMostServersInGroup));
    for (ServerItemInfo& server : first.back()) server.headerHost = name;
  }
  return first;
}

void Shuffle(std::vector<ServerGroup>* groups) {
  std::random_device random;
  for (ServerGroup& group : *groups) std::shuffle(group.begin(), group.end(), random);
}

}  // namespace

void Servers::Start(ServersRequester::PostFunction post, ListsCallback lists_callback) {
  lists_callback_ = std::move(lists_callback);
  requester_.Start(std::move(post));
}

std::vector<ServerEntry> Servers::GetServersForCommand(int32_t command_id,
                                                       uint32_t selector) const {
  const int32_t service = ServiceOfCommand(command_id);
  return service == 0 ? std::vector<ServerEntry>() : GetServersForService(service, selector);
}

std::vector<ServerEntry> Servers::GetServersForService(int32_t service_id,
                                                       uint32_t selector) const {
  int32_t preferred = -1;
  {
    std::lock_guard hold(preferred_groups_mutex_);
    auto found = preferred_groups_.find(service_id);
    if (found != preferred_groups_.end()) preferred = found->second;
  }
  std::vector<ServerEntry> servers;
  std::lock_guard hold(lists_mutex_);
  auto found = lists_.find(service_id);
  if (found == lists_.end()) return servers;
  int32_t index = 0;
  for (const ServerGroup& group : found->second.groups) {
    if (!group.empty()) {
      servers.push_back({group[selector % group.size()], index});
      if (index == preferred) servers.insert(servers.begin(), ServerEntry(servers.back()));
    }
    ++index;
  }
  return servers;
}

int32_t Servers::GetServerCount(int32_t command_id) const {
  std::lock_guard hold(lists_mutex_);
  const std::vector<ServerGroup>* groups = FindGroups(command_id);
  return groups && !groups->empty() ? static_cast<int32_t>(groups->front().size()) : 0;
}

int32_t Servers::GetGroupCount47() const {
  std::lock_guard hold(lists_mutex_);
  auto found = lists_.find(47);
  return found == lists_.end() ? 0 : static_cast<int32_t>(found->second.groups.size());
}

bool Servers::HasServer(int32_t command_id, uint32_t ip) const {
  std::lock_guard hold(lists_mutex_);
  const std::vector<ServerGroup>* groups = FindGroups(command_id);
  if (!groups) return false;
  for (const ServerGroup& group : *groups) {
    for (const ServerItemInfo& server : group) {
      if (zenmo::StringToSockAddr(server.host) == ip) return true;
    }
  }
  return false;
}

// With the lists' lock held; null for a command that no service takes.
const std::vector<ServerGroup>* Servers::FindGroups(int32_t command_id) const {
  const int32_t service = ServiceOfCommand(command_id);
  auto found = service == 0 ? lists_.end() : lists_.find(service);
  return found == lists_.end() ? nullptr : &found->second.groups;
}

bool Servers::GetFirstServer(uint32_t selector, std::string* host, uint16_t* port) const {
  const std::vector<ServerEntry> servers = GetServersForService(kHttpGatewayService, selector);
  if (servers.empty() || servers[0].host.empty() || servers[0].httpPort == 0) return false;
  *host = servers[0].host;
  *port = servers[0].httpPort;
  return true;
}

void Servers::SetPreferredGroup(int32_t command_id, int32_t group) {
  const int32_t service = ServiceOfCommand(command_id);
  if (service == 0) return;
  std::lock_guard hold(preferred_groups_mutex_);
  preferred_groups_[service] = group;
}

std::vector<ServerEntry> Servers::ResolveUrlHost(const std::string& host, uint16_t http_port,
                                                 uint16_t https_port) {
  std::vector<ServerEntry> answers;
  if (answers_.Lookup(host, {http_port, https_port}, &answers)) return answers;

  std::vector<HostAnswerCache::Source> sources;
  std::vector<ServerGroup> gateways;
  for (const std::string& name : NamesOfHost(host)) {
    CORE_LOG(INFO) << "尝试获取域名优先解析方案数据 host = " << name;
    sources.push_back({GetDomainPlan(name)});
    Shuffle(&sources.back().groups);
    sources.push_back({.groups = {ServerGroup{{name, name}}}, .direct = true});

    CORE_LOG(INFO) << "尝试获取容灾网关解析方案数据 host = " << name;
    std::vector<ServerGroup> groups = MatchDisasterRecoveryDomain(name);
    Shuffle(&groups);
    gateways.insert(gateways.end(), groups.begin(), groups.end());
  }
  sources.push_back({std::move(gateways)});
  return answers_.Add(host, std::move(sources), {http_port, https_port});
}

std::vector<ServerEntry> Servers::ResolveUrl(const GURL& url, bool through_proxy) {
  if (!url.SchemeIsHTTPOrHTTPS()) return {};
  const auto port = static_cast<uint16_t>(url.EffectiveIntPort());
  const bool https = url.SchemeIs("https");
  std::vector<ServerEntry> answers = ResolveUrlHost(url.host(), https ? 0 : port, https ? port : 0);
  if (https || !through_proxy) return answers;

  std::vector<ServerEntry> named;
  for (ServerEntry& answer : answers) {
    if (zenmo::StringToSockAddr(answer.host) != 0 && !answer.headerHost.empty()) {
      answer.host = answer.headerHost;
      answer.httpPort = port;
    }
    const bool is_new = std::ranges::none_of(named, [&](const ServerEntry& known) {
      return known.host == answer.host && known.httpPort == answer.httpPort;
    });
    if (is_new) named.push_back(std::move(answer));
  }
  return named;
}

bool Servers::SetUrlHostResult(const ServerItemInfo& server, bool success) {
  return answers_.SetResult(HostKeyOf(server.headerHost), server, success);
}

uint32_t Servers::GetServerTime() const {
  std::lock_guard hold(time_mutex_);
  if (server_time_ == 0) return 0;
  return server_time_ +
         static_cast<uint32_t>((base::TimeTicks::Now() - server_time_arrived_).InSeconds());
}

void Servers::SetServerTime(uint32_t seconds) {
  std::lock_guard hold(time_mutex_);
  server_time_ = seconds;
  server_time_arrived_ = base::TimeTicks::Now();
}

void Servers::SetServiceLists(ServiceLists lists) {
  std::lock_guard hold(lists_mutex_);
  lists_ = std::move(lists);
  ++generation_;
}

void Servers::SetUrlHostMap(UrlHostMap map) {
  std::lock_guard hold(url_hosts_mutex_);
  url_hosts_ = std::move(map);
}

void Servers::OnListsUpdated(const std::string& url, int32_t interval) {
  if (lists_callback_) lists_callback_(url);
  {
    std::lock_guard hold(preferred_groups_mutex_);
    preferred_groups_.clear();
  }
  answers_.Clear();
  update_interval_ = interval;
}

std::vector<std::string> Servers::NamesOfHost(const std::string& host) const {
  std::vector<std::string> names = {host};
  std::lock_guard hold(url_hosts_mutex_);
  auto found = url_hosts_.find(host);
  if (found != url_hosts_.end()) {
    for (const std::string& name : found->second.urlHosts) {
      // Names go into heads of requests: a line break would forge headers there.
      const bool is_usable = name.size() <= kLongestName && !HasLineBreak(name);
      if (is_usable && names.size() < kMostNames) names.push_back(name);
    }
  }
  return names;
}

std::string Servers::HostKeyOf(const std::string& name) const {
  std::lock_guard hold(url_hosts_mutex_);
  if (url_hosts_.contains(name)) return name;
  for (const auto& [key, entry] : url_hosts_) {
    const bool has_name = std::ranges::any_of(entry.urlHosts, [&](const std::string& other) {
      return base::EqualsIgnoreCase(other, name);
    });
    if (has_name) return key;
  }
  return name;
}

std::vector<ServerGroup> Servers::GetDomainPlan(const std::string& domain) const {
  std::lock_guard hold(lists_mutex_);
  auto service = lists_.find(kDomainPriorityService);
  if (service == lists_.end()) return {};
  auto plan = service->second.domainPlans.find(domain);
  return plan == service->second.domainPlans.end() ? std::vector<ServerGroup>()
                                                   : FirstServersOf(plan->second, domain);
}

std::vector<ServerGroup> Servers::MatchDisasterRecoveryDomain(const std::string& domain) const {
  std::lock_guard hold(lists_mutex_);
  auto service = lists_.find(kDisasterRecoveryService);
  if (service == lists_.end()) return {};
  const std::vector<DomainAlias>& domains = service->second.domains;
  const bool is_served = std::ranges::any_of(
      domains, [&](const DomainAlias& alias) { return base::EqualsIgnoreCase(alias.url, domain); });
  return is_served ? FirstServersOf(service->second.groups, domain) : std::vector<ServerGroup>();
}

}  // namespace zenmo_network::detail
