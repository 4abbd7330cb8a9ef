// The context of a plain function that the network core calls.
//
// The core may be about to call one while it is being removed. So the context isn't the object,
// but a weak reference to it that stays for as long as the process. That costs some bytes
// each, so it is meant for objects that a service makes seldom.
#pragma once

#include <list>
#include <memory>
#include <mutex>

namespace transfer {

// From any thread.
template <class T>
class WeakContext {
 public:
  static void* Make(std::weak_ptr<T> object) {
    static std::mutex mutex;
    static auto* const all = new std::list<std::weak_ptr<T>>;
    std::lock_guard hold(mutex);
    return &all->emplace_back(std::move(object));
  }

  // Null when the object has gone.
  static std::shared_ptr<T> Lock(void* context) {
    return static_cast<const std::weak_ptr<T>*>(context)->lock();
  }
};

}  // namespace transfer
