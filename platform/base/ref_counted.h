// Counted references: scoped_refptr holds one, RefCounted and
// RefCountedThreadSafe are the bases of what is counted.
#pragma once

#include <atomic>
#include <cstddef>
#include <functional>
#include <type_traits>
#include <utility>

namespace base {

// For objects that one thread uses. T has a destructor that only it calls:
//   friend class base::RefCounted<T>;
template <class T>
class RefCounted {
 public:
  void AddRef() const { ++references_; }
  void Release() const {
    if (--references_ == 0) delete static_cast<const T*>(this);
  }

 protected:
  RefCounted() = default;
  RefCounted(const RefCounted&) {}
  RefCounted& operator=(const RefCounted&) { return *this; }
  ~RefCounted() = default;

 private:
  mutable int references_ = 0;
};

// The same for objects that several threads hold.
template <class T>
class RefCountedThreadSafe {
 public:
  void AddRef() const { references_.fetch_add(1, std::memory_order_relaxed); }
  void Release() const {
    if (references_.fetch_sub(1, std::memory_order_acq_rel) == 1)
      delete static_cast<const T*>(this);
  }
  // For WeakPtr: a reference, unless the last one has gone.
  bool AddRefIfAlive() const {
    int count = references_.load(std::memory_order_relaxed);
    while (count > 0 &&
           !references_.compare_exchange_weak(count, count + 1, std::memory_order_acq_rel)) {
    }
    return count > 0;
  }

 protected:
  RefCountedThreadSafe() = default;
  RefCountedThreadSafe(const RefCountedThreadSafe&) {}
  RefCountedThreadSafe& operator=(const RefCountedThreadSafe&) { return *this; }
  ~RefCountedThreadSafe() = default;

 private:
  mutable std::atomic<int> references_{0};
};

}  // namespace base

// Holds one reference on anything with AddRef and Release.
template <class T>
class scoped_refptr {
 public:
  scoped_refptr() = default;
  scoped_refptr(std::nullptr_t) {}
  scoped_refptr(T* object) : object_(object) {
    if (object_) object_->AddRef();
  }
  scoped_refptr(const scoped_refptr& other) : scoped_refptr(other.object_) {}
  scoped_refptr(scoped_refptr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
  scoped_refptr(const scoped_refptr<U>& other) : scoped_refptr(other.get()) {}
  template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
  scoped_refptr(scoped_refptr<U>&& other) noexcept : object_(other.Detach()) {}
  ~scoped_refptr() {
    if (object_) object_->Release();
  }
  scoped_refptr& operator=(scoped_refptr other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }

  // Takes over a reference that the caller holds: what a factory handed out.
  static scoped_refptr Adopt(T* object) {
    scoped_refptr held;
    held.object_ = object;
    return held;
  }
  // Hands the reference to the caller, as an out parameter wants it.
  [[nodiscard]] T* Detach() { return std::exchange(object_, nullptr); }

  // For functions that store a new reference behind a pointer; drops the held
  // one first.
  T** Receive() {
    *this = nullptr;
    return &object_;
  }
  void** ReceiveVoid() { return reinterpret_cast<void**>(Receive()); }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_ != nullptr; }

  template <class U>
  bool operator==(const scoped_refptr<U>& other) const {
    return object_ == other.get();
  }
  bool operator==(const T* other) const { return object_ == other; }
  bool operator==(std::nullptr_t) const { return object_ == nullptr; }
  auto operator<=>(const scoped_refptr& other) const { return object_ <=> other.object_; }

 private:
  T* object_ = nullptr;
};
