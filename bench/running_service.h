// The built transfer service as a process of its own, with folders of its own.
#pragma once

#include <signal.h>
#include <stdlib.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <stdexcept>

#include "platform/base/native_library.h"

// Hosts of this process find it, one at a time.
class RunningService {
 public:
  RunningService() {
    if (!mkdtemp(folder_)) throw std::runtime_error("no folder for the service");
    for (const char* name : {"XDG_RUNTIME_DIR", "XDG_DATA_HOME", "XDG_CONFIG_HOME"}) {
      setenv(name, folder_, 1);
    }
    const std::string program = base::OwnModuleFolder().AsUTF8() + "/peerhost";
    id_ = fork();
    if (id_ == 0) {
      execl(program.c_str(), program.c_str(), nullptr);
      _exit(127);
    }
  }
  ~RunningService() {
    kill(id_, SIGTERM);
    waitpid(id_, nullptr, 0);
    std::filesystem::remove_all(folder_);
  }

  pid_t id() const { return id_; }

 private:
  char folder_[32] = "/tmp/service-bench-XXXXXX";
  pid_t id_;
};
