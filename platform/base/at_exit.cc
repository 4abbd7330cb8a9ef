#include "platform/base/at_exit.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <utility>

namespace base {
namespace {

struct Entry {
  Closure callback;
  Entry* earlier;
};

// None of these has a destructor: guarded threads use them until the very end.
std::atomic<int> guards{0};
std::mutex mutex;
Entry* latest = nullptr;

Entry* TakeLatest() {
  std::lock_guard hold(mutex);
  return latest ? std::exchange(latest, latest->earlier) : nullptr;
}

struct CallbackRunner {
  ~CallbackRunner() {
    if (guards > 0) return;
    // A callback may register another one.
    while (const std::unique_ptr<Entry> entry{TakeLatest()}) entry->callback();
  }
};

}  // namespace

void AtExitManager::RegisterCallback(Closure callback) {
  static CallbackRunner runner;
  std::lock_guard hold(mutex);
  latest = new Entry{std::move(callback), latest};
}

AtExitGuard::AtExitGuard() { ++guards; }

AtExitGuard::~AtExitGuard() { --guards; }

}  // namespace base
