// The service's sessions, and the way of a notice to their topics:
//
//   sessions.Tell(&StartCommands::SendNetworkStatus, status);
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "peerhost/commands/topics.h"
#include "peerhost/service/transfer_session.h"
#include "platform/base/timer.h"

namespace transfer {

// Belongs to the thread "listener".
class SessionList {
 public:
  // Unless a host has opened it within the limit, it is removed again, and `on_dropped` called.
  void Add(std::unique_ptr<TransferSession> session, base::TimeDelta limit,
           base::Closure on_dropped);
  // Stops the session, which goes once the loop has come back: its channel may still be at
  // work. False for one that isn't in the list.
  bool Remove(TransferSession* session);
  // Stops and destroys all.
  void Clear();
  bool empty() const { return sessions_.empty(); }
  bool HasAnyHostLeft() const;

  // To every session. One that no host has opened yet keeps the messages for it.
  template <class One, class... Params, class... Args>
  void Tell(void (One::*notice)(Params...), const Args&... args) {
    for (const auto& session : sessions_) (session->topics().Get<One>().*notice)(args...);
  }
  // For notices that would pile up there.
  template <class One, class... Params, class... Args>
  void TellOpened(void (One::*notice)(Params...), const Args&... args) {
    for (const auto& session : sessions_) {
      if (session->is_opened()) (session->topics().Get<One>().*notice)(args...);
    }
  }
  // Asks every session, also after one has said true. Whether any has.
  template <class One, class... Params, class... Args>
  bool AskAll(bool (One::*question)(Params...), const Args&... args) {
    bool any = false;
    for (const auto& session : sessions_) any |= (session->topics().Get<One>().*question)(args...);
    return any;
  }

 private:
  std::vector<std::unique_ptr<TransferSession>> sessions_;
  std::map<TransferSession*, base::Timer> deadlines_;
};

}  // namespace transfer
