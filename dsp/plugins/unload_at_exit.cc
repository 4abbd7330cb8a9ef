#include "dsp/plugins/unload_at_exit.h"

#include <chrono>
#include <cstdlib>
#include <mutex>
#include <thread>
#include <utility>

namespace dsp {
namespace {

// None has a destructor: static objects of the program may hold effects to the very end.
std::mutex mutex;
UnloadAtExit* first = nullptr;

// In milliseconds. Effects that hang don't keep the process any longer, all together.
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
  std::lock_guard hold(mutex);
  next_ = std::exchange(first, this);
}

UnloadAtExit::~UnloadAtExit() {
  std::lock_guard hold(mutex);
  UnloadAtExit** place = &first;
  while (*place != this) place = &(*place)->next_;
  *place = next_;
}

// What is registered last runs first.
void UnloadAtExit::OnLoaded() {
  has_worked_ = false;
  std::atexit(&UnloadAll);
}

void UnloadAtExit::OnWorked() {
  if (!std::exchange(has_worked_, true)) std::atexit(&UnloadAll);
}

void UnloadAtExit::UnloadAll() {
  std::lock_guard hold(mutex);
  for (UnloadAtExit* effect = first; effect; effect = effect->next_) {
    if (!AcquireSoon(effect->lock_)) continue;
    effect->unload_();
    effect->has_unloaded_ = true;
    effect->lock_.Release();
  }
}

}  // namespace dsp
