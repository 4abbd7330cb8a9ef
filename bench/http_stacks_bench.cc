// A gigabyte streamed from nginx by the curl pool, the URL request stack and the own client,
// and one that the own client uploads, each against the curl program in the same run.
#include <benchmark/benchmark.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "bench/measures.h"
#include "common/request_options.h"
#include "nettrans/include/nettrans.h"
#include "platform/base/waitable_event.h"
#include "tests/support/servers/nginx.h"
#include "tests/support/servers/tcp_connection.h"

namespace {

using namespace bench;

// Moves a gigabyte over loopback in one of four ways and times the curl program on the same
// transfer right after. Downloads come from nginx; uploads go to a small server thread that throws
// the body away. Whichever client runs, its callbacks feed a Progress, which proves that all bytes
// came through and records the peak of resident memory. The size must stay below 2^31, because the
// upload callback reports its position in 32 bits.
constexpr int64_t kSize = 1 << 30;

// Counts the bytes, and looks at the memory after every 16 MiB.
struct Progress {
  void Add(int64_t size) {
    // The shift gives the number of whole 16 MiB passed. Going from 16,000,000 to 17,000,000 bytes
    // changes it from 0 to 1 and triggers a look; smaller steps in between cost only the
    // comparison.
    if (bytes >> 24 != (bytes + size) >> 24)
      most_resident = std::max(most_resident, ResidentBytes());
    bytes += size;
  }

  int64_t bytes = 0;
  int64_t most_resident = 0;
};

class Receiver : public zenmo::Implements<zenmo_network::HttpStreamNotify> {
 public:
  void OnData(int32_t, const uint8_t*, int32_t size, uint64_t) override { progress.Add(size); }
  void OnFinished(int32_t, int32_t) override { finished.Signal(); }

  Progress progress;
  base::WaitableEvent finished{true, false};
};

// The order matters: MoveAGigabyte sends everything below kOwnClient through StreamByStack.
enum Way { kPool, kUrlRequestStack, kOwnClient, kOwnClientUploads };

Progress StreamByStack(INetwork* network, const std::string& url) {
  const auto receiver = zenmo::Make<Receiver>();
  network->HttpStreamDownload(url, 0, 0, {}, receiver.get());
  // The receiver's progress is read only after the finish is signalled, since data arrives through
  // callbacks until then.
  receiver->finished.Wait();
  return receiver->progress;
}

// Uploads the file, if there is one.
Progress TransferByOwnClient(INetwork* network, const std::string& url, const std::wstring& file) {
  Progress progress;
  const auto options = zenmo::Make<zenmo::RequestOptions>();
  // Captures a local by reference, which holds because SendHttpRequest returns only with the
  // result of the transfer.
  options->Copy({.on_data = [&](int32_t, const uint8_t*, int32_t size, int32_t, uint64_t) {
    progress.Add(size);
  }});
  zenmo_network::HttpUpload upload;
  upload.path = file;
  upload.userData = &progress;
  upload.progress = [](void* user_data, const wchar_t*, int32_t position) {
    auto* so_far = static_cast<Progress*>(user_data);
    // `position` counts from the start of the file while Add wants a step: at 30 MiB after 20 MiB
    // it adds 10.
    so_far->Add(position - so_far->bytes);
    return true;
  };
  const zenmo::NetworkError result =
      network->SendHttpRequest(url, file.empty(), nullptr, nullptr, nullptr, -1, &upload, {}, {},
                               options.get(), nullptr, 0, 0, false, nullptr, nullptr);
  // A failed transfer reports zero bytes, which the caller's size check turns into an error.
  return result == zenmo::NetworkError::kOk ? progress : Progress();
}

// Takes a whole request before it answers, and keeps nothing: nginx would write it to disk.
void DiscardUploads(const base::ScopedFD& listener) {
  // Serves one connection at a time, and ends when the listener is shut down and Accept gives
  // nothing.
  while (auto client = test::TcpConnection::Accept(listener)) {
    int64_t left = std::stoll(client->ReadHead().value().Header("Content-Length").value());
    while (left > 0)
      left -= std::max<int64_t>(client->Read(std::min<int64_t>(left, 65536)).size(), 1);
    client->Send("HTTP/1.1 204 Done\r\n\r\n");
  }
}

void MoveAGigabyte(benchmark::State& state, Way way) {
  const test::Nginx nginx;
  const std::filesystem::path file = nginx.Put("large", "");
  // Grows the empty file with zeros, so no gigabyte has to be written first.
  std::filesystem::resize_file(file, kSize);
  const test::ReservedPort sink_port;
  const base::ScopedFD sink = test::TcpConnection::Listen(sink_port.number());
  // std::thread copies its arguments and the descriptor can't be copied, hence the reference;
  // `sink` has to live until the join. For downloads the thread just waits in Accept.
  std::thread sinking(DiscardUploads, std::cref(sink));

  const bool uploads = way == kOwnClientUploads;
  const std::string url =
      uploads ? "http://127.0.0.1:" + std::to_string(sink_port.number()) : nginx.Url("/large");
  // The empty Expect header stops curl from asking for a "100 Continue" and waiting for an answer
  // that the discarding server never sends.
  const std::string curl = "curl -sf --noproxy '*' -o /dev/null " + url +
                           (uploads ? " -H Expect: -F file=@" + file.string() : "");
  if (std::system(curl.c_str()) != 0) state.SkipWithError("curl failed");  // warms up

  scoped_refptr<INetwork> network;
  CreateNetworkInstance(network.Receive());
  zenmo_network::NetworkConfig config;
  config.workDir = file.parent_path().wstring();
  config.enableBaselibHttpLibrary = way == kUrlRequestStack;
  network->SetConfig(config);
  network->Start();
  while (!network->IsStarted()) std::this_thread::yield();

  // Taken after the warm-up and the network's start, so only what the transfers add is counted.
  const int64_t resident = ResidentBytes();
  int64_t added = 0;
  base::TimeDelta ours;
  base::TimeDelta curls;
  for (auto _ : state) {
    const base::TimeTicks start = base::TimeTicks::Now();
    const Progress progress =
        way < kOwnClient ? StreamByStack(network.get(), url)
                         : TransferByOwnClient(network.get(), url, uploads ? file.wstring() : L"");
    const base::TimeTicks between = base::TimeTicks::Now();
    // Curl runs in every iteration straight after our transfer, so both meet the same load on the
    // machine. If ours came up short, curl isn't started at all.
    if (progress.bytes != kSize || std::system(curl.c_str()) != 0) {
      state.SkipWithError("a transfer failed");
      break;
    }
    curls += base::TimeTicks::Now() - between;
    ours += between - start;
    state.SetIterationTime((between - start).InSecondsF());
    added = std::max(added, progress.most_resident - resident);
  }
  state.SetBytesProcessed(state.iterations() * kSize);
  // A ratio of elapsed times: 3 seconds for ours against 2 for curl gives 1.5.
  state.counters["times_curl"] = ours.InSecondsF() / curls.InSecondsF();
  state.counters["added_mib"] = static_cast<double>(added) / (1 << 20);
  // Wakes the server thread out of Accept; without it the join would wait forever.
  shutdown(sink.get(), SHUT_RDWR);
  sinking.join();
}

void FiveTimes(benchmark::internal::Benchmark* benchmark) {
  benchmark->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(MoveAGigabyte, Pool, kPool)->Apply(FiveTimes);
BENCHMARK_CAPTURE(MoveAGigabyte, UrlRequestStack, kUrlRequestStack)->Apply(FiveTimes);
BENCHMARK_CAPTURE(MoveAGigabyte, OwnClient, kOwnClient)->Apply(FiveTimes);
BENCHMARK_CAPTURE(MoveAGigabyte, OwnClientUploads, kOwnClientUploads)->Apply(FiveTimes);

}  // namespace

BENCHMARK_MAIN();
