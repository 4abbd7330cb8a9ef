// How the host gives up.
#pragma once

#include <stdexcept>
#include <string>

namespace whole_host {

inline void Check(bool worked, const std::string& what) {
  if (!worked) throw std::runtime_error("failed: " + what);
}

}  // namespace whole_host
