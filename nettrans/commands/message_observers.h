// Those who want the messages that answer no pending command, by the 16-bit word
// that a message begins with.
#pragma once

#include <map>
#include <mutex>
#include <utility>
#include <vector>

#include "nettrans/include/network_callbacks.h"

namespace zenmo_network::detail {

// From any thread. Functions are called without the lock, so they may add and
// remove entries; one that is removed meanwhile may still be called once.
class MessageObservers {
 public:
  // An equal entry isn't added twice.
  void AddReceiver(int32_t command_id, CommandReceiverFn fn, void* context);
  void RemoveReceiver(int32_t command_id, CommandReceiverFn fn, void* context);
  // -1 stands for every command.
  void AddReplyObserver(int32_t command_id, ReplyObserverFn fn, void* context);
  void RemoveReplyObserver(int32_t command_id, ReplyObserverFn fn, void* context);

  // Both are false when nobody is there for this very word.
  bool NotifyReceiverByCommandID(int32_t word, const RecvPackage& message) const;
  bool NotifyCommandIDReply(int32_t word, const RecvPackage& message) const;

 private:
  template <class Function>
  using Entries = std::map<int32_t, std::vector<std::pair<Function, void*>>>;

  mutable std::mutex mutex_;
  Entries<CommandReceiverFn> receivers_;
  Entries<ReplyObserverFn> reply_observers_;
};

}  // namespace zenmo_network::detail
