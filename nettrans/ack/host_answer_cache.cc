#include "nettrans/ack/host_answer_cache.h"

#include <algorithm>

#include "nettrans/common/core_log.h"

namespace zenmo_network::detail {
namespace {

struct Place {
  ServerGroup* group = nullptr;
  ServerGroup::iterator item;
};

// In the first group that has the server; without a group when none has.
Place Find(HostAnswerCache::Source& source, const ServerItemInfo& server) {
  for (ServerGroup& group : source.groups) {
    auto found = std::ranges::find_if(group, [&](const ServerItemInfo& item) {
      return base::EqualsIgnoreCase(item.host, server.host) &&
             (source.direct ||
              (item.httpPort == server.httpPort && item.httpsPort == server.httpsPort));
    });
    if (found != group.end()) return {&group, found};
  }
  return {};
}

}  // namespace

std::vector<ServerEntry> HostAnswerCache::Add(const std::string& host, std::vector<Source> sources,
                                              Ports ports) {
  std::lock_guard hold(mutex_);
  const auto [entry, is_new] = plans_.try_emplace(host);
  for (Source& source : sources) {
    if (is_new && !source.groups.empty()) entry->second.push_back({std::move(source)});
  }
  return Answers(entry->second, ports);
}

bool HostAnswerCache::Lookup(const std::string& host, Ports ports,
                             std::vector<ServerEntry>* answers) const {
  std::lock_guard hold(mutex_);
  auto found = plans_.find(host);
  if (found == plans_.end()) return false;
  *answers = Answers(found->second, ports);
  return true;
}

std::vector<ServerEntry> HostAnswerCache::Answers(const std::vector<HostPlan>& plans, Ports ports) {
  std::vector<ServerEntry> answers;
  for (const HostPlan& plan : plans) {
    const auto offer = [&](const ServerItemInfo& server) {
      answers.push_back({server});
      if (!plan.direct) return;
      answers.back().httpPort = ports.http;
      answers.back().httpsPort = ports.https;
    };
    if (!plan.confirmed.host.empty()) offer(plan.confirmed);
    for (const ServerGroup& group : plan.groups) {
      if (!group.empty()) offer(group.front());
    }
  }
  return answers;
}

bool HostAnswerCache::SetResult(const std::string& host, const ServerItemInfo& server,
                                bool success) {
  CORE_LOG(INFO) << "SetUrlHostResult Host: " << server.host;
  CORE_LOG(INFO) << server.host << " headerhost:" << server.headerHost;
  std::lock_guard hold(mutex_);
  auto found = plans_.find(host);
  if (found == plans_.end()) return false;
  Reorder(&found->second, server, success);
  CORE_LOG(INFO) << "key____________________________________: " << host;
  std::ranges::stable_sort(found->second, {}, &HostPlan::state);
  return true;
}

void HostAnswerCache::Reorder(std::vector<HostPlan>* plans, const ServerItemInfo& server,
                              bool success) {
  // A direct answer fits any port, so a listed server of the same name goes first.
  const bool listed = std::ranges::any_of(
      *plans, [&](HostPlan& plan) { return !plan.direct && Find(plan, server).group; });
  for (auto plan = plans->begin(); plan != plans->end(); ++plan) {
    if (plan->direct && listed) continue;
    if (!success && base::EqualsIgnoreCase(plan->confirmed.host, server.host) &&
        (plan->direct || plan->confirmed.httpPort == server.httpPort)) {
      plan->confirmed = {};
    }
    const Place place = Find(*plan, server);
    if (!place.group) continue;
    if (success) plan->confirmed = server;
    std::rotate(place.item, place.item + 1, place.group->end());
    plan->state = success ? kWorked : kFailed;
    if (!success) std::rotate(plan, plan + 1, plans->end());
    return;
  }
}

void HostAnswerCache::Clear() {
  std::lock_guard hold(mutex_);
  plans_.clear();
}

}  // namespace zenmo_network::detail
