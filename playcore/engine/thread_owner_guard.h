// What an object of the player core holds whose threads build and run graphs.
#pragma once

#include "platform/base/at_exit.h"
#include "platform/base/native_library.h"

namespace playcore {

// The object's first member. The process may then end while those threads work: the
// library's process-wide objects stay, and no thread loads the codec library for the
// first time while the system takes the others down.
class ThreadOwnerGuard {
 private:
  const base::AtExitGuard at_exit_;
  const base::ScopedNativeLibrary codecs_{base::OwnModuleFolder().Append(L"codecs.dll")};
};

}  // namespace playcore
