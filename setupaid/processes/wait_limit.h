// How long to wait for a process.
#pragma once

#include <optional>

#include "platform/base/time.h"

namespace setupaid {

// None for as long as it takes.
using WaitLimit = std::optional<base::TimeDelta>;

}  // namespace setupaid
