#include "common/lookup_thread.h"

#include <dlfcn.h>

#include <system_error>
#include <thread>

#include "platform/base/thread.h"

namespace zenmo {
namespace {

// A thread can't unload the code that it runs in, so the library stays for good.
// A program isn't found by its name, and stays anyway.
void KeepOwnLibraryLoaded() {
  Dl_info info;
  if (!dladdr(reinterpret_cast<void*>(&KeepOwnLibraryLoaded), &info)) return;
  if (void* library = dlopen(info.dli_fname, RTLD_NOW | RTLD_NOLOAD | RTLD_NODELETE)) {
    dlclose(library);
  }
}

}  // namespace

bool StartLookupThread(const char* name, std::function<void()> work) {
  KeepOwnLibraryLoaded();
  try {
    std::thread([name, work = std::move(work)] {
      base::SetCurrentThreadName(name);
      work();
    }).detach();
    return true;
  } catch (const std::system_error&) {
    return false;
  }
}

}  // namespace zenmo
