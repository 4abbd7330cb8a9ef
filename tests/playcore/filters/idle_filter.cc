// A filter library as another maker builds it, with a filter that does nothing under every
// class id but the null one. After kStaying has been made the library wants to stay.
#include <atomic>

#include "common/unknown.h"
#include "platform/base/native_library.h"
#include "platform/graph/interfaces.h"
#include "platform/win32/com.h"

namespace {

constexpr CLSID kStaying = GUID::Parse("6E1B0F5A-3C1D-4B8E-9F57-0A6D2B7C4E12");

// Counts filters, not factories, so a factory alone doesn't keep DllCanUnloadNow from agreeing.
std::atomic<int> alive{0};
bool stays = false;
void* received_settings = nullptr;

class IdleFilter : public zenmo::Implements<IBaseFilter> {
 public:
  // With an outer object the filter becomes part of it, and the count goes up before anybody can
  // ask whether the library may go.
  IdleFilter(IUnknown* outer, REFCLSID clsid) : ImplementsOn(outer), clsid_(clsid) { ++alive; }
  ~IdleFilter() override { --alive; }

  HRESULT GetClassID(CLSID* out) override {
    *out = clsid_;
    return S_OK;
  }
  // From here on each call is refused; a filter can only tell its class id.
  HRESULT Stop() override { return E_NOTIMPL; }
  HRESULT Pause() override { return E_NOTIMPL; }
  HRESULT Run(REFERENCE_TIME) override { return E_NOTIMPL; }
  HRESULT GetState(FilterState*) override { return E_NOTIMPL; }
  HRESULT SetSyncSource(IReferenceClock*) override { return E_NOTIMPL; }
  HRESULT GetSyncSource(IReferenceClock**) override { return E_NOTIMPL; }
  HRESULT EnumPins(IEnumPins**) override { return E_NOTIMPL; }
  HRESULT FindPin(const std::wstring&, IPin**) override { return E_NOTIMPL; }
  HRESULT QueryFilterInfo(FilterInfo*) override { return E_NOTIMPL; }
  HRESULT JoinFilterGraph(IFilterGraph*, const wchar_t*) override { return E_NOTIMPL; }
  HRESULT QueryVendorInfo(std::wstring*) override { return E_NOTIMPL; }

 private:
  const CLSID clsid_;
};

class Factory : public zenmo::Implements<IClassFactory> {
 public:
  explicit Factory(REFCLSID clsid) : clsid_(clsid) {}

  HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** out) override {
    // COM wants a new object's own unknown here, not the outer one's. The local reference keeps
    // the filter alive during the query, and the caller gets a reference of its own.
    scoped_refptr<IUnknown> filter((new IdleFilter(outer, clsid_))->own_unknown());
    return filter->QueryInterface(iid, out);
  }
  HRESULT LockServer(BOOL) override { return S_OK; }

 private:
  const CLSID clsid_;
};

}  // namespace

ZENMO_EXPORT HRESULT DllGetClassObject(REFCLSID clsid, REFIID iid, void** out) {
  // The one class id that is refused, which gives a host a library that loads but has no such
  // class.
  if (clsid == GUID_NULL) return CLASS_E_CLASSNOTAVAILABLE;
  // Follows the latest request: asking for another class afterwards lets the library go again. It
  // is set when the factory is asked for, before a filter exists.
  stays = clsid == kStaying;
  return zenmo::Make<Factory>(clsid)->QueryInterface(iid, out);
}

// S_FALSE is a success code too, so a caller has to compare with S_OK.
ZENMO_EXPORT HRESULT DllCanUnloadNow() { return alive == 0 && !stays ? S_OK : S_FALSE; }

// Only the pointer is kept, so that GetReceivedSettings can tell which one arrived.
ZENMO_EXPORT void zenmo_SetPlayerConfigDelegate(void* settings) { received_settings = settings; }
ZENMO_EXPORT void* GetReceivedSettings() { return received_settings; }
