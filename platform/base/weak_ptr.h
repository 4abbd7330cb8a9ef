// Weak references: they don't keep an object alive, and any thread can turn
// one into a counted reference for as long as it works with the object.
#pragma once

#include <memory>
#include <mutex>

#include "platform/base/ref_counted.h"

namespace base {

template <class T>
class WeakPtr {
 public:
  WeakPtr() = default;

  // Null when the object has gone or is being destroyed.
  scoped_refptr<T> Lock() const {
    if (!link_) return nullptr;
    std::lock_guard hold(link_->mutex);
    if (!link_->object || !link_->object->AddRefIfAlive()) return nullptr;
    return scoped_refptr<T>::Adopt(link_->object);
  }

 private:
  template <class>
  friend class WeakPtrFactory;
  // What an object and its weak references share. The object takes itself out at its end.
  struct Link {
    std::mutex mutex;
    T* object;
  };
  explicit WeakPtr(std::shared_ptr<Link> link) : link_(std::move(link)) {}
  std::shared_ptr<Link> link_;
};

// The last member of a class whose objects are referred to weakly. T is
// RefCountedThreadSafe.
template <class T>
class WeakPtrFactory {
 public:
  explicit WeakPtrFactory(T* object) : link_(std::make_shared<typename WeakPtr<T>::Link>()) {
    link_->object = object;
  }
  WeakPtrFactory(const WeakPtrFactory&) = delete;
  WeakPtrFactory& operator=(const WeakPtrFactory&) = delete;
  ~WeakPtrFactory() {
    std::lock_guard hold(link_->mutex);
    link_->object = nullptr;
  }

  WeakPtr<T> GetWeakPtr() const { return WeakPtr<T>(link_); }

 private:
  std::shared_ptr<typename WeakPtr<T>::Link> link_;
};

}  // namespace base
