// Work on foreign bytes that must end in a result, whatever happens.
#pragma once

#include <new>

#include "platform/win32/types.h"
#include "playcore/common/structured_exception.h"

namespace playcore {

// What `work` returns; E_UNEXPECTED after a processor fault, which the host's exception sink
// hears of, and E_OUTOFMEMORY after a failed allocation.
template <class Work>
HRESULT RunGuarded(Work work) {
  try {
    HRESULT result = E_UNEXPECTED;
    RunTranslated([&] { result = work(); });
    return result;
  } catch (const std::bad_alloc&) {
    return E_OUTOFMEMORY;
  }
}

}  // namespace playcore
