// Takes what the network core tells the whole service to the sessions, on "listener".
#pragma once

#include <functional>
#include <mutex>

#include "peerhost/core/network_core.h"
#include "platform/base/task_runner.h"

namespace transfer {

class SessionList;

// The core calls plain functions, and may do so at the very moment when the handler goes:
// so this stays for as long as the process.
class CoreNotices {
 public:
  // Registers with the core. `sessions` outlives the loop; once that has ended, notices
  // are dropped.
  static void Listen(const NetworkCore& core, scoped_refptr<base::SequencedTaskRunner> loop,
                     SessionList* sessions);

  // From any thread, after Listen.
  static void Post(std::function<void(SessionList&)> notice);

 private:
  static CoreNotices& Instance();

  std::mutex mutex_;
  scoped_refptr<base::SequencedTaskRunner> loop_;
  SessionList* sessions_ = nullptr;
};

}  // namespace transfer
