// Looks for the management software of Internet cafes, in the registry and among the
// running processes.
#pragma once

namespace setupaid {

inline constexpr int kNoInternetCafe = -1;

// The code of the first vendor that has left a trace, or kNoInternetCafe.
int DetectInternetCafe();

}  // namespace setupaid
