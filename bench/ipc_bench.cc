// Messages between a host and the transfer service, which runs as a process of its
// own.
#include <benchmark/benchmark.h>

#include "bench/running_service.h"
#include "peerhost/testing/host_channel.h"

namespace {

constexpr base::TimeDelta kLimit = base::TimeDelta::FromSeconds(10);

// Messages without a number: the service answers each one with a notice, and numbers
// those. So every message crosses twice, and the order shows.
void MessagesThroughOneSession(benchmark::State& state) {
  constexpr int kAtOnce = 1000;
  const RunningService service;
  const auto session = transfer::ConnectToService(kLimit);
  if (!session) return state.SkipWithError("the service doesn't answer");
  int64_t count = 0;
  for (auto _ : state) {
    for (int i = 0; i < kAtOnce; ++i) session->Send(IPC::kTransportControl, R"({"type":9999})");
    for (int notices = 0; notices < kAtOnce;) {
      const auto answer = session->Next(kLimit);
      const std::string number = "\"ipcSendId\":\"" + std::to_string(++count) + "\"";
      if (!answer || answer->text.find(number) == std::string::npos) {
        return state.SkipWithError("a message is missing");
      }
      notices += answer->text.ends_with("\"type\":99}");  // the others report counters
    }
  }
  state.SetItemsProcessed(count);
}
BENCHMARK(MessagesThroughOneSession)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
