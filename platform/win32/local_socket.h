// Local sockets under paths of any length.
#pragma once

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <cerrno>
#include <string>

#include "platform/base/files.h"

// Calls bind or connect. An address holds 108 bytes, less than a folder's path may
// have, so it goes through a descriptor of the folder.
inline bool WithAddress(int socket, const base::FilePath& path,
                        int (*call)(int socket, const sockaddr* address, socklen_t size)) {
  const base::ScopedFD folder(
      open(path.DirName().AsUTF8().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
  const std::string text =
      "/proc/self/fd/" + std::to_string(folder.get()) + "/" + path.BaseName().AsUTF8();
  sockaddr_un address{AF_UNIX, {}};
  if (text.size() >= sizeof(address.sun_path)) {
    errno = ENAMETOOLONG;
    return false;
  }
  text.copy(address.sun_path, text.size());
  return call(socket, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0;
}
