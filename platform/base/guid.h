// Random ids.
#pragma once

#include <string>

namespace base {

// A random UUID (version 4) in upper case: "440F7DBE-8B77-4254-8CA2-730452B30CDB".
std::string GenerateGUID();

}  // namespace base
