// Numbered commands through the network core to a server on this machine, and
// their answers.
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

#include "nettrans/include/nettrans.h"
#include "nettrans/testing/command_server.h"
#include "nettrans/testing/servers_file.h"

namespace {

using nettrans_testing::CommandServer;

constexpr int kCommand = 3;
constexpr int kItsService = 8;
constexpr int kPerSecond = 20'000;

int64_t ResidentKilobytes() {
  std::ifstream status("/proc/self/statm");
  int64_t total = 0;
  int64_t resident = 0;
  status >> total >> resident;
  return resident * 4;
}

class Client {
 public:
  explicit Client(const CommandServer& server) {
    char folder[] = "/tmp/nettrans-bench-XXXXXX";
    folder_ = mkdtemp(folder);
    const base::FilePath path = base::FilePath::FromUTF8(folder_);
    nettrans_testing::WriteServersFile(
        path, nettrans_testing::OneService(kItsService, {{server.item()}}));
    zenmo_network::NetworkConfig config;
    config.workDir = path.value();
    CreateNetworkInstance(network_.Receive());
    network_->SetConfig(config);
    network_->Start();
    while (!network_->IsStarted()) std::this_thread::yield();
  }
  ~Client() {
    network_->Stop();
    std::filesystem::remove_all(folder_);
  }

  void Send(int count) {
    for (int i = 0; i < count; ++i) {
      network_->SendCommand(0, kCommand, network_->NewSerialID(), "\3\0 what is it?", 14, -1,
                            [this](uint64_t, zenmo::NetworkError result, const uint8_t*, int32_t) {
                              ++(result == zenmo::NetworkError::kOk ? answered : lost);
                            });
    }
  }
  void WaitFor(int64_t count) {
    while (answered + lost < count) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  std::atomic<int64_t> answered{0};
  std::atomic<int64_t> lost{0};

 private:
  std::string folder_;
  scoped_refptr<INetwork> network_;
};

// A steady 20,000 a second: how many of them are lost, and how the memory grows.
void SteadyCommands(benchmark::State& state) {
  const int seconds = static_cast<int>(state.range(0));
  CommandServer server([](const CommandServer::Request& request) { return request.payload; },
                       CommandServer::kForget);
  Client client(server);
  client.Send(kPerSecond);
  client.WaitFor(kPerSecond);
  const int64_t before = ResidentKilobytes();
  for (auto _ : state) {
    auto next = std::chrono::steady_clock::now();
    for (int i = 0; i < seconds * 200; ++i) {
      client.Send(kPerSecond / 200);
      std::this_thread::sleep_until(next += std::chrono::milliseconds(5));
    }
    client.WaitFor(kPerSecond * (seconds + 1));
  }
  state.SetItemsProcessed(kPerSecond * seconds);
  state.counters["lost"] = static_cast<double>(client.lost);
  state.counters["growth_kb"] = static_cast<double>(ResidentKilobytes() - before);
}
BENCHMARK(SteadyCommands)->Arg(10)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

// As many as go through, 1000 at a time.
void CommandsInBursts(benchmark::State& state) {
  CommandServer server([](const CommandServer::Request& request) { return request.payload; },
                       CommandServer::kForget);
  Client client(server);
  int64_t sent = 0;
  for (auto _ : state) {
    client.Send(1000);
    client.WaitFor(sent += 1000);
  }
  state.SetItemsProcessed(sent);
  state.counters["lost"] = static_cast<double>(client.lost);
}
BENCHMARK(CommandsInBursts)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
