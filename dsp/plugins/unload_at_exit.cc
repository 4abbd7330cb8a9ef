#include "dsp/plugins/unload_at_exit.h"

#include <chrono>
#include <cstdlib>
#include <thread>
#include <utility>

namespace dsp {
namespace {

// None has a destructor: static objects of the program may hold effects to the very end.
base::Lock list_lock;
UnloadAtExit* first = nullptr;

// The milliseconds that are left to wait for effects that hang at work, all together.
int patience = 1000;

bool AcquireSoon(base::Lock& lock) {
  while (!lock.Try()) {
    if (patience <= 0) return false;
    --patience;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return true;
}

}  // namespace

UnloadAtExit::UnloadAtExit(base::Lock& lock, std::function<void()> unload)
    : lock_(lock), unload_(std::move(unload)) {
  base::AutoLock hold(list_lock);
  next_ = std::exchange(first, this);
}

UnloadAtExit::~UnloadAtExit() {
  base::AutoLock hold(list_lock);
  UnloadAtExit** place = &first;
  while (*place != this) place = &(*place)->next_;
  *place = next_;
}

// What is registered last runs first.
void UnloadAtExit::OnStarted() { std::atexit(&UnloadAll); }

// It may be called again within: some effects end the process themselves.
void UnloadAtExit::UnloadAll() {
  base::AutoLock hold(list_lock);
  for (UnloadAtExit* effect = first; effect; effect = effect->next_) {
    if (effect->process_ != getpid() || !AcquireSoon(effect->lock_)) continue;
    effect->unload_();
    effect->has_unloaded_ = true;
    effect->lock_.Release();
  }
}

}  // namespace dsp
