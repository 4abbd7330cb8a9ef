#include "nettrans/ack/host_answer_cache.h"

#include <algorithm>

#include "platform/base/logging.h"

namespace zenmo_network::detail {
namespace {

// The server's group and its place there, in the first group that has it.
bool Find(std::vector<ServerGroup>& groups, const ServerItemInfo& server, ServerGroup** group,
          ServerGroup::iterator* place) {
  for (ServerGroup& candidate : groups) {
    auto found = std::find_if(candidate.begin(), candidate.end(), [&](const ServerItemInfo& item) {
      return item.host == server.host && item.httpPort == server.httpPort &&
             item.httpsPort == server.httpsPort;
    });
    if (found == candidate.end()) continue;
    *group = &candidate;
    *place = found;
    return true;
  }
  return false;
}

}  // namespace

void HostAnswerCache::Add(const std::string& host, std::vector<ServerGroup> groups) {
  if (groups.empty()) return;
  std::lock_guard hold(mutex_);
  plans_[host].push_back({kUntried, {}, std::move(groups)});
}

bool HostAnswerCache::Lookup(const std::string& host, std::vector<ServerEntry>* answers) const {
  std::lock_guard hold(mutex_);
  auto found = plans_.find(host);
  if (found == plans_.end()) return false;
  for (const HostPlan& plan : found->second) {
    if (!plan.confirmed.host.empty()) answers->push_back({plan.confirmed});
    for (const ServerGroup& group : plan.groups) {
      if (!group.empty()) answers->push_back({group.front()});
    }
  }
  return true;
}

bool HostAnswerCache::SetResult(const std::string& host, const ServerItemInfo& server,
                                bool success) {
  LOG(INFO) << "SetUrlHostResult Host: " << server.host << " headerhost:" << server.headerHost;
  std::lock_guard hold(mutex_);
  auto found = plans_.find(host);
  if (found == plans_.end()) return false;
  std::vector<HostPlan>& plans = found->second;

  for (auto plan = plans.begin(); plan != plans.end(); ++plan) {
    if (!success && plan->confirmed.host == server.host &&
        plan->confirmed.httpPort == server.httpPort) {
      plan->confirmed = {};
    }
    ServerGroup* group;
    ServerGroup::iterator place;
    if (!Find(plan->groups, server, &group, &place)) continue;
    if (success) plan->confirmed = server;
    std::rotate(place, place + 1, group->end());
    plan->state = success ? kWorked : kFailed;
    if (!success) std::rotate(plan, plan + 1, plans.end());
    break;
  }
  std::stable_sort(plans.begin(), plans.end(),
                   [](const HostPlan& a, const HostPlan& b) { return a.state < b.state; });
  return true;
}

void HostAnswerCache::Clear() {
  std::lock_guard hold(mutex_);
  plans_.clear();
}

}  // namespace zenmo_network::detail
