// Takes what the network core tells the whole service to the sessions, on "listener".
#pragma once

#include <memory>

#include "peerhost/core/loop_callbacks.h"
#include "peerhost/core/network_core.h"

namespace transfer {

class SessionList;
struct ServiceObjects;

// Held by a shared_ptr. A thread of the core may be the last to hold it, so its owner stops the
// network object first.
class CoreNotices : public std::enable_shared_from_this<CoreNotices> {
 public:
  // `sessions` outlives the loop; once that has ended, notices are dropped.
  CoreNotices(scoped_refptr<base::SequencedTaskRunner> loop, SessionList* sessions)
      : callbacks_(std::move(loop)), sessions_(*sessions) {}

  // Registers with the core, once. `service` gets the observers that a session has to hand over.
  void Listen(const NetworkCore& core, ServiceObjects* service);

 private:
  // Callbacks for any thread, by which every session hears the notice. See SessionList.
  template <class Notice>
  auto ToSessions(Notice notice);
  template <class Notice>
  auto ToOpenedSessions(Notice notice);

  static void OnStatusChangedCallback(void* context, int32_t status);
  static void AsyncReply(void* context, int32_t command_id, uint64_t serial,
                         zenmo::NetworkError result, const uint8_t* data, int32_t length);

  LoopCallbacks callbacks_;
  SessionList& sessions_;
};

}  // namespace transfer
