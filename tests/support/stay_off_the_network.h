// Keeps tests and benchmarks from sending to the machine's own network.
#pragma once

#include <stdlib.h>

namespace test {

// A network core that starts would broadcast on the LAN, look up the name of the user's
// proxy and ask the user's configuration servers, and a transfer service would measure the
// line to the user's test servers. This holds for the process and for the
// programs that it starts. Every test program and benchmark calls it first. A test that
// changes one of the variables calls it again at its end: unsetting one brings its default back.
inline void StayOffTheNetwork() {
  setenv("ZENMO_LAN_PORTS", "", 1);
  setenv("ZENMO_CONFIGURATION_HOST", "", 1);
  setenv("ZENMO_FALLBACK_SERVERS", "", 1);
  setenv("ZENMO_TEST_SERVER_A", "", 1);
  setenv("ZENMO_TEST_SERVER_B", "", 1);
  setenv("ZENMO_CONTENT_HOST", "", 1);
  unsetenv("http_proxy");
}

}  // namespace test
