// Ends an object whose last reference was released on the object's own thread, which can't
// wait for itself.
#pragma once

#include <memory>
#include <mutex>
#include <thread>

namespace playcore {

// The library's unload and the end of the process wait for the reaper: the host may come to
// them as soon as it has heard its last event.
class ThreadReaper {
 public:
  // Destroys `owner` on a new thread. Any thread may call.
  template <class Owner>
  static void End(std::unique_ptr<Owner> owner) {
    static ThreadReaper reaper;
    std::lock_guard hold(reaper.mutex_);
    reaper.newest_ =
        std::thread([owner = std::move(owner), before = std::move(reaper.newest_)]() mutable {
          owner.reset();
          if (before.joinable()) before.join();
        });
  }

 private:
  ~ThreadReaper() {
    std::lock_guard hold(mutex_);
    if (newest_.joinable()) newest_.join();
  }

  std::mutex mutex_;
  std::thread newest_;
};

}  // namespace playcore
