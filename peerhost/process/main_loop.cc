#include "peerhost/process/main_loop.h"

#include <unistd.h>

#include <mutex>

namespace {

std::mutex mutex;
base::MessageLoopForUI* main_loop;

}  // namespace

MainLoop::MainLoop() {
  std::lock_guard hold(mutex);
  main_loop = &loop_;
}

MainLoop::~MainLoop() {
  std::lock_guard hold(mutex);
  main_loop = nullptr;
}

void PostExitTask() {
  std::lock_guard hold(mutex);
  if (!main_loop) _exit(0);
  main_loop->PostTask("Exit", [loop = main_loop] { loop->Quit(); });
}
