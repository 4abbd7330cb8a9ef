#include "nettrans/commands/message_observers.h"

#include <algorithm>

#include "nettrans/common/core_log.h"

namespace zenmo_network::detail {
namespace {

template <class Entries, class Function>
void Add(Entries* entries, int32_t id, Function fn, void* context) {
  auto& list = (*entries)[id];
  const std::pair entry(fn, context);
  if (std::find(list.begin(), list.end(), entry) == list.end()) list.push_back(entry);
}

template <class Entries, class Function>
void Remove(Entries* entries, int32_t id, Function fn, void* context) {
  auto found = entries->find(id);
  if (found == entries->end()) return;
  std::erase(found->second, std::pair(fn, context));
  if (found->second.empty()) entries->erase(found);
}

template <class Entries>
typename Entries::mapped_type Copy(const Entries& entries, int32_t id) {
  auto found = entries.find(id);
  return found == entries.end() ? typename Entries::mapped_type() : found->second;
}

}  // namespace

void MessageObservers::AddReceiver(int32_t command_id, CommandReceiverFn fn, void* context) {
  std::lock_guard hold(mutex_);
  Add(&receivers_, command_id, fn, context);
}

void MessageObservers::RemoveReceiver(int32_t command_id, CommandReceiverFn fn, void* context) {
  std::lock_guard hold(mutex_);
  Remove(&receivers_, command_id, fn, context);
}

void MessageObservers::AddReplyObserver(int32_t command_id, ReplyObserverFn fn, void* context) {
  std::lock_guard hold(mutex_);
  Add(&reply_observers_, command_id, fn, context);
}

void MessageObservers::RemoveReplyObserver(int32_t command_id, ReplyObserverFn fn, void* context) {
  std::lock_guard hold(mutex_);
  Remove(&reply_observers_, command_id, fn, context);
}

bool MessageObservers::NotifyReceiverByCommandID(int32_t word, const RecvPackage& message) const {
  std::unique_lock hold(mutex_);
  const auto receivers = Copy(receivers_, word);
  hold.unlock();
  for (const auto& [fn, context] : receivers) fn(context, message);
  return !receivers.empty();
}

bool MessageObservers::NotifyCommandIDReply(int32_t word, const RecvPackage& message) const {
  std::unique_lock hold(mutex_);
  auto observers = Copy(reply_observers_, -1);
  const auto own = Copy(reply_observers_, word);
  hold.unlock();
  observers.insert(observers.end(), own.begin(), own.end());
  for (const auto& [fn, context] : observers) {
    try {
      fn(context, word, message.serial, zenmo::NetworkError::kOk, message.data(), message.length());
    } catch (...) {
      CORE_LOG(ERROR) << "A reply observer threw";
    }
  }
  return !own.empty();
}

}  // namespace zenmo_network::detail
