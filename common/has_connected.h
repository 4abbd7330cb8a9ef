// How a connect that didn't wait has ended.
#pragma once

#include <sys/socket.h>

namespace zenmo {

// Asked once the socket has become writable, which a refused one does too.
inline bool HasConnected(int socket) {
  int error = 0;
  socklen_t size = sizeof(error);
  return getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size) == 0 && error == 0;
}

}  // namespace zenmo
