#include "playcore/engine/graph/filter_library.h"

#include "common/unknown.h"
#include "platform/base/message_loop.h"
#include "platform/base/native_library.h"
#include "platform/win32/com.h"
#include "playcore/include/codec_library.h"
#include "playcore/include/player_settings.h"

namespace playcore {
namespace {

using Library = base::ScopedNativeLibrary;

void UnloadIfUnused(void* handle) {
  Library library = Library::Adopt(handle);
  if (library.Get<DllCanUnloadNowFunction>("DllCanUnloadNow")() != S_OK) library.Release();
}

// The object that a filter is a part of: all references to the filter's faces
// count here, and with the last one both go.
class AutoUnloadFilter : public zenmo::Unknown {
 public:
  AutoUnloadFilter() {
    if (auto* loop = base::MessageLoop::current()) task_runner_ = loop->task_runner();
  }

  // The release that leads here comes out of the filter's code and returns to it.
  // So first the filter goes, and the library with a later task. When there is none
  // it stays.
  ~AutoUnloadFilter() override {
    if (!filter_) return;
    filter_ = nullptr;
    void* handle = library_.Release();
    if (!task_runner_) return;
    task_runner_->PostTask("AutoUnloadFilter::~AutoUnloadFilter",
                           [handle] { UnloadIfUnused(handle); });
  }

  void Hold(Library library, scoped_refptr<IUnknown> filter) {
    library_ = std::move(library);
    filter_ = std::move(filter);
  }

  HRESULT NonDelegatingQueryInterface(REFIID iid, void** out) override {
    const HRESULT result = Unknown::NonDelegatingQueryInterface(iid, out);
    return result == E_NOINTERFACE && filter_ ? filter_->QueryInterface(iid, out) : result;
  }

 private:
  scoped_refptr<base::SequencedTaskRunner> task_runner_;
  Library library_;
  scoped_refptr<IUnknown> filter_;  // the face that is its own
};

// Null when the library doesn't have the class.
scoped_refptr<IUnknown> CreateObject(const Library& library, REFCLSID clsid, IUnknown* outer) {
  scoped_refptr<IClassFactory> factory;
  scoped_refptr<IUnknown> object;
  auto* get_class_object = library.Get<DllGetClassObjectFunction>("DllGetClassObject");
  if (SUCCEEDED(get_class_object(clsid, IClassFactory::kIid, factory.ReceiveVoid())) && factory) {
    factory->CreateInstance(outer, IID_IUnknown, object.ReceiveVoid());
  }
  return object;
}

}  // namespace

scoped_refptr<IBaseFilter> CreateFilterFromDll(const base::FilePath& path, REFCLSID clsid) {
  Library library(path);
  if (!library.GetFunctionPointer("DllGetClassObject") ||
      !library.GetFunctionPointer("DllCanUnloadNow")) {
    return nullptr;
  }
  auto* wrapper = new AutoUnloadFilter;
  scoped_refptr<IUnknown> outer(wrapper->own_unknown());
  scoped_refptr<IUnknown> filter = CreateObject(library, clsid, outer.get());
  if (auto* configure = library.Get<SetPlayerConfigFunction>("zenmo_SetPlayerConfigDelegate")) {
    configure(PlayerSettings::GetInstance());
  }
  if (!filter) return nullptr;
  wrapper->Hold(std::move(library), std::move(filter));
  return zenmo::Query<IBaseFilter>(outer);
}

}  // namespace playcore
