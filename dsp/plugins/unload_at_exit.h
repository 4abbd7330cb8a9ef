// Unloads an outside effect that is still loaded when the process ends. Most would crash then:
// they delete themselves while the player sends them sound, or have threads that run on.
#pragma once

#include <unistd.h>

#include <functional>

#include "platform/base/lock.h"

namespace dsp {

// The last member of the effect's host. All is called with the host's lock held.
class UnloadAtExit {
 public:
  UnloadAtExit(base::Lock& lock, std::function<void()> unload);
  UnloadAtExit(const UnloadAtExit&) = delete;
  UnloadAtExit& operator=(const UnloadAtExit&) = delete;
  ~UnloadAtExit();

  // To be called whenever the effect has started: it has made its static objects by then, and must
  // be unloaded before they go.
  void OnStarted();

  // The player may go on for a while. There should be no sound then: without the effect it could
  // be much louder.
  bool has_unloaded() const { return has_unloaded_; }

 private:
  static void UnloadAll();

  base::Lock& lock_;
  const std::function<void()> unload_;
  // A fork has no other threads: the effect would wait for its own, and we for who has the lock.
  const pid_t process_ = getpid();
  UnloadAtExit* next_;
  bool has_unloaded_ = false;
};

}  // namespace dsp
