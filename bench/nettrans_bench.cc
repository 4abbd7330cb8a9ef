// Numbered commands through the network core to a server on this machine, and
// their answers; and messages that it relays.
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <thread>

#include "bench/measures.h"
#include "nettrans/include/nettrans.h"
#include "nettrans/neighbourhood/relay/relay_datagrams.h"
#include "nettrans/testing/command_server.h"
#include "nettrans/testing/servers_file.h"

namespace {

using namespace bench;
using nettrans_testing::CommandServer;

// Loads the network core with commands and relayed messages, and reports what got lost and how the
// resident memory grew. The core and the servers that it talks to run in this one process, so the
// memory and processor figures cover them together. Client starts a core that knows a single
// server, sends without waiting and counts the results in callbacks. The steady benchmarks pace
// themselves by the clock and send for a second before they take the first memory reading, while
// the burst benchmark waits for each batch before it sends the next.
constexpr int kCommand = 3;
constexpr int kItsService = 8;
constexpr int kPerSecond = 20'000;

int64_t ResidentKilobytes() { return ResidentBytes() / 1024; }

// The callbacks hold a pointer to the client, so it can't be moved or destroyed while commands are
// under way.
class Client {
 public:
  explicit Client(const CommandServer& server) {
    char folder[] = "/tmp/nettrans-bench-XXXXXX";
    folder_ = mkdtemp(folder);
    const base::FilePath path = base::FilePath::FromUTF8(folder_);
    // The file has to be in the folder before the core starts with it as its work folder.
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
    // Stops the core first, while its folder and the counters that the callbacks use still exist.
    network_->Stop();
    std::filesystem::remove_all(folder_);
  }

  INetwork* network() const { return network_.get(); }

  void Send(int count) {
    for (int i = 0; i < count; ++i) {
      // The length is given because the second byte is a zero, where a string function would stop:
      // 2 bytes and 12 characters make 14.
      network_->SendCommand(0, kCommand, network_->NewSerialID(), "\3\0 what is it?", 14, -1,
                            [this](uint64_t, zenmo::NetworkError result, const uint8_t*, int32_t) {
                              // WaitFor relies on one call for each command, with whatever result.
                              ++(result == zenmo::NetworkError::kOk ? answered : lost);
                            });
    }
  }
  // The count is the total since the client was made, not that of the last Send. There is no time
  // limit.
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
  // A first second of load, so that what the core allocates once doesn't show as growth.
  client.Send(kPerSecond);
  client.WaitFor(kPerSecond);
  const int64_t before = ResidentKilobytes();
  for (auto _ : state) {
    auto next = std::chrono::steady_clock::now();
    // 200 steps a second with 100 commands each; 10 seconds make 2000 steps.
    for (int i = 0; i < seconds * 200; ++i) {
      client.Send(kPerSecond / 200);
      // Adds to the planned time, not to the present one, so a late step is caught up and the
      // average rate holds.
      std::this_thread::sleep_until(next += std::chrono::milliseconds(5));
    }
    // One second more for the commands before the loop: 220,000 for 10 seconds. The target is the
    // same in each pass, so it fits a single iteration.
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
    // The client's counters run on, so the target does too: the third batch waits for 3000.
    client.WaitFor(sent += 1000);
  }
  state.SetItemsProcessed(sent);
  state.counters["lost"] = static_cast<double>(client.lost);
}
BENCHMARK(CommandsInBursts)->UseRealTime();

// The core as a relay: a steady 20,000 messages of 1000 bytes a second for a registered
// user, each with its receipt. The processor time is that of all three parties.
void SteadyRelaying(benchmark::State& state) {
  using zenmo_network::detail::RelayDatagram;
  constexpr uint8_t kFrame = zenmo_network::detail::kWithCrc16;
  // The handler keeps a reference to the counter. It counts only payloads above 1000 bytes, so
  // small datagrams such as a registration don't add to it.
  const auto counting = [](std::atomic<int64_t>& count) {
    return [&count](const CommandServer::Request& request) {
      if (request.payload.size() > 1000) ++count;
      return nettrans_testing::Bytes();
    };
  };
  // The counters come before the servers, so they outlive the handlers that refer to them.
  std::atomic<int64_t> forwarded{0};
  std::atomic<int64_t> receipts{0};
  CommandServer user(counting(forwarded), CommandServer::kForget);
  CommandServer sender(counting(receipts), CommandServer::kForget);
  Client client(sender);
  client.network()->SetNatType(0);
  client.network()->SetUserInfo({2002, 0, 0, 0});
  // The core listens on this machine too, so the user's address with the core's port reaches it.
  // The port is known because Client's constructor waits for the start.
  const zenmo::SocketAddress relay{user.address().ip,
                                   static_cast<uint16_t>(client.network()->GetLocalPort())};

  const nettrans_testing::Bytes data(1000, 0x5A);
  const auto registration = RelayDatagram{RelayDatagram::kRegister, 1001, 0, {}, {}}.Build();
  // Addressed to 1001, the id in the registration.
  const auto message = RelayDatagram{RelayDatagram::kToUser, 7, 1001, {}, data}.Build();
  int64_t sent = 0;
  const auto send_for = [&](int64_t seconds) {
    // The user registers from its own server ahead of the messages, at the start of each run.
    user.Send(kFrame, relay, 0, registration);
    auto next = std::chrono::steady_clock::now();
    for (int ms = 0; ms < seconds * 1000; ++ms) {
      for (int i = 0; i < kPerSecond / 1000; ++i) sent += sender.Send(kFrame, relay, 0, message);
      // A sender that was held up doesn't make up for it in one burst: the rate drops.
      next = std::max(next, std::chrono::steady_clock::now() - std::chrono::milliseconds(10));
      // After a stall of 50 ms the plan lies 10 ms back, so about ten rounds follow without a
      // pause, not fifty.
      std::this_thread::sleep_until(next += std::chrono::milliseconds(1));
    }
  };
  send_for(1);
  const int64_t before = ResidentKilobytes();
  for (auto _ : state) send_for(state.range(0));
  // Gives datagrams still under way time to arrive; what comes later counts as lost.
  std::this_thread::sleep_for(std::chrono::milliseconds(500));
  state.SetItemsProcessed(kPerSecond * state.range(0));
  // Includes the second before the loop, on both sides of the subtraction.
  state.counters["lost"] = static_cast<double>(sent - forwarded);
  state.counters["lost_receipts"] = static_cast<double>(sent - receipts);
  state.counters["growth_kb"] = static_cast<double>(ResidentKilobytes() - before);
}
BENCHMARK(SteadyRelaying)
    ->Arg(10)
    ->Iterations(1)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kSecond);

}  // namespace

BENCHMARK_MAIN();
