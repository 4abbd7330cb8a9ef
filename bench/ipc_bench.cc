// Messages between a host and the transfer service, which runs as a process of its
// own.
#include <benchmark/benchmark.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <stdexcept>

#include "peerhost/testing/host_channel.h"
#include "platform/base/native_library.h"

namespace {

constexpr base::TimeDelta kLimit = base::TimeDelta::FromSeconds(10);

// The service in a runtime folder of its own.
class Service {
 public:
  Service() {
    if (!mkdtemp(folder_)) throw std::runtime_error("no folder for the service");
    for (const char* name : {"XDG_RUNTIME_DIR", "XDG_DATA_HOME"}) setenv(name, folder_, 1);
    const std::string program = base::OwnModuleFolder().AsUTF8() + "/peerhost";
    id_ = fork();
    if (id_ == 0) {
      execl(program.c_str(), program.c_str(), nullptr);
      _exit(127);
    }
  }
  ~Service() {
    kill(id_, SIGTERM);
    waitpid(id_, nullptr, 0);
    std::filesystem::remove_all(folder_);
  }

 private:
  char folder_[32] = "/tmp/ipc-bench-XXXXXX";
  pid_t id_;
};

// Messages without a number: the service answers each one with a notice, and numbers
// those. So every message crosses twice, and the order shows.
void MessagesThroughOneSession(benchmark::State& state) {
  constexpr int kAtOnce = 1000;
  Service service;
  const auto session = transfer::ConnectToService(kLimit);
  if (!session) return state.SkipWithError("the service doesn't answer");
  int64_t count = 0;
  for (auto _ : state) {
    for (int i = 0; i < kAtOnce; ++i) session->Send(IPC::kTransportControl, R"({"type":9999})");
    for (int i = 0; i < kAtOnce; ++i) {
      const auto answer = session->Next(kLimit);
      const std::string number = "{\"ipcSendId\":\"" + std::to_string(++count) + "\",\"type\":99}";
      if (!answer || answer->text != number) return state.SkipWithError("a message is missing");
    }
  }
  state.SetItemsProcessed(count);
}
BENCHMARK(MessagesThroughOneSession)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
