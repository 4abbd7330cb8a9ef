// Destroys an object after the task under way, which may be running inside it.
#pragma once

#include <memory>

#include "platform/base/message_loop.h"

namespace base {

// On the calling thread's loop. One that ends first destroys the object too.
template <class T>
void DeleteSoon(const tracked_objects::Location& from_here, std::unique_ptr<T> object) {
  MessageLoop::current()->PostTask(from_here, [held = std::shared_ptr<T>(std::move(object))] {});
}

}  // namespace base
