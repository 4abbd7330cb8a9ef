#include "nettrans/ack/seafile_strategy.h"

#include <algorithm>

#include "nettrans/ack/command_service_table.h"
#include "nettrans/common/core_log.h"

namespace zenmo_network::detail {

bool SeafileStrategy::GetServersInfo(int32_t command_id, uint32_t filter_id, uint32_t* index,
                                     List* list, int32_t* timeout_ms) {
  std::lock_guard hold(mutex_);
  ForgetOldLists(command_id);
  const auto count = static_cast<uint32_t>(servers_->GetServerCount(command_id));
  if (count == 0) return false;
  *index = filter_id % count;
  CORE_LOG(INFO) << "zenmo_network::detail::SeafileStrategy::GetServersInfo filterid = " << *index;
  const auto [chosen, is_new] = lists_.try_emplace(*index);
  if (is_new) chosen->second = servers_->GetServersForCommand(command_id, *index);
  *list = chosen->second;
  *timeout_ms = first_timeout_ms_;
  return true;
}

void SeafileStrategy::ForgetOldLists(int32_t command_id) {
  // Read first: lists that change while one is made count as newer than it.
  const int32_t generation = servers_->generation();
  const int32_t service = ServiceOfCommand(command_id);
  if (generation == generation_ && service == service_) return;
  generation_ = generation;
  service_ = service;
  lists_.clear();
}

SeafileStrategy::List SeafileStrategy::GetEntry(uint32_t index) const {
  std::lock_guard hold(mutex_);
  const auto found = lists_.find(index);
  return found == lists_.end() ? List() : found->second;
}

std::optional<ServerEntry> SeafileStrategy::RemoveServer(uint32_t index, const std::string& host,
                                                         uint16_t port) {
  std::lock_guard hold(mutex_);
  const auto found = lists_.find(index);
  if (found == lists_.end()) return std::nullopt;
  List& list = found->second;
  const auto server = std::ranges::find_if(list, [&](const ServerEntry& entry) {
    return entry.host == host && entry.udpPort == port && entry.httpPort == port;
  });
  if (server == list.end()) return std::nullopt;
  ServerEntry removed = std::move(*server);
  list.erase(server);
  return removed;
}

void SeafileStrategy::SetEntry(uint32_t index, List list) {
  std::lock_guard hold(mutex_);
  lists_[index] = std::move(list);
}

}  // namespace zenmo_network::detail
