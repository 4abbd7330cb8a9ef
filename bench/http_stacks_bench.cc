// A gigabyte streamed from nginx by the curl pool and by the URL request stack, each
// against the curl program in the same run.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

#include "common/unknown.h"
#include "nettrans/include/nettrans.h"
#include "platform/base/waitable_event.h"
#include "tests/support/servers/nginx.h"

namespace {

constexpr int64_t kSize = 1 << 30;

int64_t ResidentBytes() {
  int64_t total = 0;
  int64_t resident = 0;
  std::ifstream("/proc/self/statm") >> total >> resident;
  return resident * getpagesize();
}

// Counts the bytes, and looks at the memory after every 16 MiB.
class Receiver : public zenmo::Implements<zenmo_network::HttpStreamNotify> {
 public:
  void OnData(int32_t, const uint8_t*, int32_t size, uint64_t) override {
    if (bytes >> 24 != (bytes + size) >> 24)
      most_resident = std::max(most_resident, ResidentBytes());
    bytes += size;
  }
  void OnFinished(int32_t, int32_t) override { finished.Signal(); }

  int64_t bytes = 0;
  int64_t most_resident = 0;
  base::WaitableEvent finished{true, false};
};

void StreamAGigabyte(benchmark::State& state, bool url_request_stack) {
  const test::Nginx nginx;
  const std::filesystem::path file = nginx.Put("large", "");
  std::filesystem::resize_file(file, kSize);
  const std::string curl = "curl -sf --noproxy '*' -o /dev/null " + nginx.Url("/large");
  if (std::system(curl.c_str()) != 0) return state.SkipWithError("curl failed");  // warms up

  scoped_refptr<INetwork> network;
  CreateNetworkInstance(network.Receive());
  zenmo_network::NetworkConfig config;
  config.workDir = file.parent_path().wstring();
  config.enableBaselibHttpLibrary = url_request_stack;
  network->SetConfig(config);
  network->Start();
  while (!network->IsStarted()) std::this_thread::yield();

  const int64_t resident = ResidentBytes();
  int64_t added = 0;
  base::TimeDelta ours;
  base::TimeDelta curls;
  for (auto _ : state) {
    const base::TimeTicks start = base::TimeTicks::Now();
    const auto receiver = zenmo::Make<Receiver>();
    network->HttpStreamDownload(nginx.Url("/large"), 0, 0, {}, receiver.get());
    receiver->finished.Wait();
    const base::TimeTicks between = base::TimeTicks::Now();
    if (receiver->bytes != kSize || std::system(curl.c_str()) != 0) {
      return state.SkipWithError("a download failed");
    }
    curls += base::TimeTicks::Now() - between;
    ours += between - start;
    state.SetIterationTime((between - start).InSecondsF());
    added = std::max(added, receiver->most_resident - resident);
  }
  state.SetBytesProcessed(state.iterations() * kSize);
  state.counters["times_curl"] = ours.InSecondsF() / curls.InSecondsF();
  state.counters["added_mib"] = static_cast<double>(added) / (1 << 20);
}
BENCHMARK_CAPTURE(StreamAGigabyte, Pool, false)
    ->Iterations(5)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(StreamAGigabyte, UrlRequestStack, true)
    ->Iterations(5)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
