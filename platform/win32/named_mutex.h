// A lock that the processes of one user share by its name.
#pragma once

#include <sys/types.h>

#include <string_view>

#include "platform/base/files.h"
#include "platform/base/time.h"

// Lives as a locked file in the private runtime folder, which holds the id of the
// process that has the mutex. One thread uses an object.
class NamedMutex {
 public:
  enum WaitResult {
    kObtained,
    kAbandoned,  // obtained, too: the process that had it ended without letting go
    kTimedOut,
    kFailed,  // there is no such folder or file
  };

  explicit NamedMutex(std::wstring_view name);
  NamedMutex(const NamedMutex&) = delete;
  NamedMutex& operator=(const NamedMutex&) = delete;
  ~NamedMutex() { Release(); }

  // Not while this object has the mutex.
  WaitResult Wait(base::TimeDelta limit);
  // Nothing when this object hasn't got it.
  void Release();

  // The process that has it now, 0 for none.
  pid_t GetHolder();

 private:
  bool TryLock();

  base::ScopedFD file_;
  bool held_ = false;
};
