#include "common/unknown.h"

namespace zenmo {

Unknown::Unknown(IUnknown* outer) : owner_(outer ? outer : &own_unknown_) {}

HRESULT Unknown::NonDelegatingQueryInterface(REFIID iid, void** out) {
  if (!out) return E_POINTER;
  if (iid != IID_IUnknown) {
    *out = nullptr;
    return E_NOINTERFACE;
  }
  NonDelegatingAddRef();
  *out = &own_unknown_;
  return S_OK;
}

ULONG Unknown::NonDelegatingAddRef() {
  return static_cast<ULONG>(references_.fetch_add(1, std::memory_order_relaxed) + 1);
}

ULONG Unknown::NonDelegatingRelease() {
  LONG left = references_.fetch_sub(1, std::memory_order_acq_rel) - 1;
  if (left != 0) return static_cast<ULONG>(left);
  // The destructor may hand out and take back references to this object: with
  // a count of 1 they never reach 0 again.
  references_.store(1, std::memory_order_release);
  delete this;
  return 0;
}

}  // namespace zenmo
