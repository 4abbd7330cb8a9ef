// What a library tidies up when it is unloaded or the process ends.
#pragma once

#include "platform/base/callback.h"

namespace base {

class AtExitManager {
 public:
  // Run in reverse order of registering, on the thread that unloads.
  static void RegisterCallback(Closure callback);
};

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
