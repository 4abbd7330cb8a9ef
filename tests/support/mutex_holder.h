// Another process that has a mutex.
#pragma once

#include <signal.h>
#include <stdlib.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/win32/named_mutex.h"

namespace test {

class MutexHolder {
 public:
  // Returns when it has got the mutex. For programs with one thread.
  explicit MutexHolder(const wchar_t* name) {
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends_) != 0) abort();
    id_ = fork();
    if (id_ == 0) Hold(name);
    char obtained;
    if (read(ends_[0], &obtained, 1) != 1) abort();
  }
  ~MutexHolder() {
    LetGo();
    close(ends_[0]);
    close(ends_[1]);
  }

  pid_t id() const { return id_; }
  bool IsRunning() { return id_ != 0 && waitpid(id_, nullptr, WNOHANG) == 0; }

  // Releases the mutex and ends.
  void LetGo() {
    if (id_ == 0) return;
    [[maybe_unused]] const ssize_t told = write(ends_[0], "", 1);
    waitpid(id_, nullptr, 0);
    id_ = 0;
  }
  void Kill() {
    kill(id_, SIGKILL);
    LetGo();
  }

 private:
  [[noreturn]] void Hold(const wchar_t* name) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    NamedMutex mutex(name);
    mutex.Wait(base::TimeDelta::FromSeconds(20));
    char byte = 0;
    if (write(ends_[1], &byte, 1) == 1 && read(ends_[1], &byte, 1) == 1) mutex.Release();
    _exit(0);
  }

  int ends_[2];
  pid_t id_;
};

}  // namespace test
