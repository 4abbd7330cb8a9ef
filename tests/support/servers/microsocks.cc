/*
 * Starts the proxy on loopback at the port its ServerProcess reserves, adding login arguments only
 * when a user is given.
 */
#include "tests/support/servers/microsocks.h"

namespace test {

Microsocks::Microsocks(const std::string& user, const std::string& password) {
  std::vector<std::string> command = {"microsocks", "-i", "127.0.0.1", "-p",
                                      std::to_string(port())};
  if (!user.empty()) command.insert(command.end(), {"-u", user, "-P", password});
  process_.Start(std::move(command));
}

}  // namespace test
