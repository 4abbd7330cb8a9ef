#include "platform/win32/named_pipe.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "platform/base/path_service.h"
#include "platform/win32/local_socket.h"

namespace {

// Empty for a name that would lead out of the folder.
base::FilePath PipePath(std::wstring_view name) {
  base::FilePath folder;
  if (name.empty() || name.find_first_of(L"/\\") != name.npos ||
      !base::PathService::Get(base::DIR_RUNTIME, &folder)) {
    return base::FilePath();
  }
  return folder.Append(name);
}

base::ScopedFD NewSocket() {
  return base::ScopedFD(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
}

// No descriptor while somebody else has the lock.
base::ScopedFD Lock(const base::FilePath& lock_path) {
  const std::string path = lock_path.AsUTF8();
  for (;;) {
    base::ScopedFD file(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    if (!file.is_valid() || flock(file.get(), LOCK_EX | LOCK_NB) != 0) return base::ScopedFD();
    // The one who had the name removes the file in the end, perhaps just now.
    struct stat locked;
    struct stat there;
    if (fstat(file.get(), &locked) == 0 && stat(path.c_str(), &there) == 0 &&
        locked.st_ino == there.st_ino) {
      return file;
    }
  }
}

}  // namespace

NamedPipeServer::NamedPipeServer(std::wstring_view name)
    : path_(PipePath(name)), lock_path_(path_.value() + L".lock") {
  if (!path_.empty()) lock_ = Lock(lock_path_);
  if (!lock_.is_valid()) return;
  // Left by a process that ended without tidying up: nobody else has the lock.
  unlink(path_.AsUTF8().c_str());
  socket_ = NewSocket();
  // With a backlog of 0 a second client is refused, not dropped once it has connected.
  if (!WithAddress(socket_.get(), path_, &bind) || listen(socket_.get(), 0) != 0) {
    const int error = errno;
    StopListening();
    errno = error;
  }
}

NamedPipeServer::~NamedPipeServer() {
  if (!lock_.is_valid()) return;
  StopListening();
  unlink(lock_path_.AsUTF8().c_str());
}

base::ScopedFD NamedPipeServer::Accept() {
  return base::ScopedFD(accept4(socket_.get(), nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
}

void NamedPipeServer::StopListening() {
  if (!socket_.is_valid()) return;
  unlink(path_.AsUTF8().c_str());
  socket_.reset();
}

base::ScopedFD ConnectNamedPipe(std::wstring_view name) {
  const base::FilePath path = PipePath(name);
  base::ScopedFD pipe;
  if (!path.empty()) pipe = NewSocket();
  if (!WithAddress(pipe.get(), path, &connect)) pipe.reset();
  return pipe;
}

void RemoveAbandonedNamedPipes() {
  base::FilePath folder;
  if (!base::PathService::Get(base::DIR_RUNTIME, &folder)) return;
  base::FileEnumerator locks(folder, false, base::FileEnumerator::FILES, L"*.lock");
  for (base::FilePath path; !(path = locks.Next()).empty();) {
    const base::ScopedFD lock = Lock(path);
    if (!lock.is_valid()) continue;
    base::DeleteFile(path.RemoveExtension());
    base::DeleteFile(path);
  }
}
