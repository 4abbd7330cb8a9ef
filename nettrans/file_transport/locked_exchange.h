#pragma once

#include <mutex>
#include <type_traits>
#include <utility>

namespace zenmo_p2p {

// Stores a value under the lock and returns the old one, which so dies outside the lock. That
// matters for a host's callbacks and observers: their destructors may call back.
template <class Mutex, class T>
T LockedExchange(Mutex& mutex, T& place, std::type_identity_t<T> value) {
  std::lock_guard hold(mutex);
  return std::exchange(place, std::move(value));
}

}  // namespace zenmo_p2p
