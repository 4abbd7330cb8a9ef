// Keeps tests and benchmarks from sending to the machine's own network.
#pragma once

#include <stdlib.h>

namespace test {

// A network core that starts would broadcast on the LAN and look up the name of the
// user's proxy. This holds for the process and for the programs that it starts.
// Every test program and benchmark calls it first. A test that changes one of the
// variables calls it again at its end: unsetting LAN_PORTS brings the default back.
inline void StayOffTheNetwork() {
  setenv("ZENMO_LAN_PORTS", "", 1);
  unsetenv("http_proxy");
}

}  // namespace test
