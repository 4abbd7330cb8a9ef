// A real server that a test starts: unprivileged, in a folder of its own, on a port
// that the system chose. Folder and process end with the object.
#pragma once

#include <sys/types.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "tests/support/servers/reserved_port.h"

namespace test {

// Everything throws when it fails. The server is also killed when the thread that
// started it ends, so that a test that crashes leaves none behind.
class ServerProcess {
 public:
  ServerProcess();
  ServerProcess(const ServerProcess&) = delete;
  ServerProcess& operator=(const ServerProcess&) = delete;
  ~ServerProcess();

  // The server must listen with SO_REUSEADDR.
  uint16_t port() const { return port_.number(); }

  // Of a file in the folder. Write makes the folders on the way, and gives the path.
  std::string PathOf(const std::string& name) const { return folder_ + "/" + name; }
  std::string Write(const std::string& name, std::string_view bytes) const;
  // Empty for a file that isn't there.
  std::string Read(const std::string& name) const;

  // Runs the program in the folder, with what it prints in the file "output", and
  // returns when the port takes connections.
  void Start(std::vector<std::string> command, const std::string& ip = "127.0.0.1");
  // The same for a server without a port: returns when it `is_up`.
  void Start(std::vector<std::string> command, const std::function<bool()>& is_up);
  // Ends it as a crash would. It can start again.
  void Stop();

  // The lines of a file that hold the text, once there are so many: servers log a
  // request after they have answered it.
  std::vector<std::string> WaitForLines(const std::string& name, std::string_view text,
                                        size_t count) const;

 private:
  const ReservedPort port_;
  std::string folder_;
  pid_t process_ = 0;
};

}  // namespace test
