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

std::vector<ServerEntry> HostAnswerCache::Add(const std::string& host,
                                              std::vector<std::vector<ServerGroup>> plans) {
  std::lock_guard hold(mutex_);
  const auto [entry, is_new] = plans_.try_emplace(host);
  for (std::vector<ServerGroup>& groups : plans) {
    if (is_new && !groups.empty()) entry->second.push_back({kUntried, {}, std::move(groups)});
  }
  return Answers(entry->second);
}

bool HostAnswerCache::Lookup(const std::string& host, std::vector<ServerEntry>* answers) const {
  std::lock_guard hold(mutex_);
  auto found = plans_.find(host);
  if (found == plans_.end()) return false;
  *answers = Answers(found->second);
  return true;
}

std::vector<ServerEntry> HostAnswerCache::Answers(const std::vector<HostPlan>& plans) {
  std::vector<ServerEntry> answers;
  for (const HostPlan& plan : plans) {
    if (!plan.confirmed.host.empty()) answers.push_back({plan.confirmed});
    for (const ServerGroup& group : plan.groups) {
      if (!group.empty()) answers.push_back({group.front()});
    }
  }
  return answers;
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
