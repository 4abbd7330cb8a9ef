/*
 * Binds a socket to port 0, so that the system picks a free port, and keeps it open without
 * listening.
 */
#include "tests/support/servers/reserved_port.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <stdexcept>

namespace test {

ReservedPort::ReservedPort() : socket_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  const int on = 1;
  // Must come before bind: Linux shares the port with a later socket only if both set this.
  setsockopt(socket_.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
  sockaddr_in address{};
  address.sin_family = AF_INET;
  socklen_t size = sizeof(address);
  if (bind(socket_.get(), reinterpret_cast<sockaddr*>(&address), size) != 0 ||
      getsockname(socket_.get(), reinterpret_cast<sockaddr*>(&address), &size) != 0) {
    throw std::runtime_error("no free port");
  }
  number_ = ntohs(address.sin_port);
}

}  // namespace test
