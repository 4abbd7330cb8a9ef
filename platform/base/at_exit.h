// What a library tidies up when it is unloaded or the process ends.
#pragma once

#include "platform/base/callback.h"

namespace base {

class AtExitManager {
 public:
  // Run in reverse order of registering, on the thread that unloads.
  static void RegisterCallback(Closure callback);
  // Likewise, but after all of those and after the library's static objects have gone.
  static void RegisterLastCallback(Closure callback);
};

// A host may end without releasing anything. So every object that owns threads, or
// that other threads call, has a guard as its first member: while there is one the
// callbacks don't run, and the library's process-wide objects stay.
class AtExitGuard {
 public:
  AtExitGuard();
  AtExitGuard(const AtExitGuard&) = delete;
  AtExitGuard& operator=(const AtExitGuard&) = delete;
  ~AtExitGuard();
};

// In place of a static object with a destructor, which would run under the threads:
//   static Table* const table = base::DeleteAtExit(new Table(rows));
template <class T>
T* DeleteAtExit(T* object) {
  AtExitManager::RegisterCallback([object] { delete object; });
  return object;
}

// The same for a table that static objects and other process-wide ones use to their end.
template <class T>
T* DeleteLast(T* object) {
  AtExitManager::RegisterLastCallback([object] { delete object; });
  return object;
}

// One object for the whole library, made by the first call of Get and
// destroyed at its unload. Any thread may be the first.
template <class T>
class LazyInstance {
 public:
  static T* Get() {
    static T* const instance = [] {
      T* made = new T;
      AtExitManager::RegisterCallback([made] { delete made; });
      return made;
    }();
    return instance;
  }
};

}  // namespace base
