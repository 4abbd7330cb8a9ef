// Opens a path that comes from outside, and may name anything.
#pragma once

#include <cstdint>

#include "platform/base/files.h"

namespace base {

// For reading. Invalid for a folder, a device and a named pipe, which isn't waited for.
ScopedFD OpenRegularFile(const FilePath& path);

// As it is now; 0 for an invalid descriptor.
int64_t SizeOf(const ScopedFD& file);

}  // namespace base
