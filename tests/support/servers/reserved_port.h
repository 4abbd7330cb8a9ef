// A TCP port that the system chose, and gives to nobody else while this lives.
#pragma once

#include <cstdint>

#include "platform/base/files.h"

namespace test {

// Connections to it are refused, so it is also a dead server, until a listener with
// SO_REUSEADDR takes it, on any loopback address.
class ReservedPort {
 public:
  ReservedPort();
  uint16_t number() const { return number_; }

 private:
  base::ScopedFD socket_;
  uint16_t number_;
};

}  // namespace test
