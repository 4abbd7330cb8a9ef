// A mutex that its holder may take again.
#pragma once

#include <mutex>

namespace base {

class Lock {
 public:
  void Acquire() { mutex_.lock(); }
  bool Try() { return mutex_.try_lock(); }
  void Release() { mutex_.unlock(); }

 private:
  std::recursive_mutex mutex_;
};

class AutoLock {
 public:
  explicit AutoLock(Lock& lock) : lock_(lock) { lock_.Acquire(); }
  AutoLock(const AutoLock&) = delete;
  AutoLock& operator=(const AutoLock&) = delete;
  ~AutoLock() { lock_.Release(); }

 private:
  Lock& lock_;
};

}  // namespace base
