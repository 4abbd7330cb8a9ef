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
Entry* callbacks = nullptr;  // the latest first
Entry* last_callbacks = nullptr;

void Push(Closure callback, Entry** list) {
  std::lock_guard hold(mutex);
  *list = new Entry{std::move(callback), *list};
}

Entry* Pop(Entry** list) {
  std::lock_guard hold(mutex);
  return *list ? std::exchange(*list, (*list)->earlier) : nullptr;
}

void RunAll(Entry** list) {
  if (guards > 0) return;
  // A callback may register another one.
  while (const std::unique_ptr<Entry> entry{Pop(list)}) entry->callback();
}

struct CallbackRunner {
  ~CallbackRunner() { RunAll(&callbacks); }
};

// With a priority it comes after the destructors of static objects.
[[gnu::destructor(101)]] void RunLastCallbacks() { RunAll(&last_callbacks); }

}  // namespace

void AtExitManager::RegisterCallback(Closure callback) {
  static CallbackRunner runner;
  Push(std::move(callback), &callbacks);
}

void AtExitManager::RegisterLastCallback(Closure callback) {
  Push(std::move(callback), &last_callbacks);
}

AtExitGuard::AtExitGuard() { ++guards; }

AtExitGuard::~AtExitGuard() { --guards; }

}  // namespace base
