#include "platform/win32/com.h"

#include <map>
#include <mutex>

#include "platform/base/at_exit.h"

namespace {

thread_local int initialized = 0;

struct Classes {
  std::mutex mutex;
  std::map<CLSID, CreateObject*> creators;
};

Classes& AllClasses() {
  static Classes* const classes = base::DeleteLast(new Classes);
  return *classes;
}

}  // namespace

HRESULT CoInitialize(void*) { return initialized++ == 0 ? S_OK : S_FALSE; }

void CoUninitialize() {
  if (initialized > 0) --initialized;
}

HRESULT CoCreateInstance(REFCLSID clsid, IUnknown* outer, REFIID iid, void** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  CreateObject* create = nullptr;
  {
    Classes& classes = AllClasses();
    std::lock_guard hold(classes.mutex);
    auto found = classes.creators.find(clsid);
    if (found != classes.creators.end()) create = found->second;
  }
  return create ? create(outer, iid, out) : REGDB_E_CLASSNOTREG;
}

RegisteredClass::RegisteredClass(REFCLSID clsid, CreateObject* create) {
  Classes& classes = AllClasses();
  std::lock_guard hold(classes.mutex);
  classes.creators[clsid] = create;
}
