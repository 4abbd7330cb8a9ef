// Filters that other libraries offer by class id.
#pragma once

#include "platform/base/file_path.h"
#include "platform/graph/interfaces.h"

namespace playcore {

// Null when the library can't be loaded, or doesn't have the class. The library is
// given the player's settings.
//
// It stays loaded at least as long as the filter. After that a task of the calling
// thread unloads it, if it agrees; on a thread without a message loop it stays.
scoped_refptr<IBaseFilter> CreateFilterFromDll(const base::FilePath& path, REFCLSID clsid);

}  // namespace playcore
