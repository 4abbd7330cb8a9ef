// Commands and a download, from a host through the transfer service and the real core.
#include <benchmark/benchmark.h>

#include <future>
#include <semaphore>

#include "bench/measures.h"
#include "bench/running_service.h"
#include "nettrans/testing/command_server.h"
#include "tests/peerhost/requests/started_service.h"
#include "tests/support/servers/nginx.h"

namespace transfer {
namespace {

using nettrans_testing::CommandServer;

constexpr int64_t kStreamSize = 256 << 20;
constexpr int64_t kPieceSize = 16 << 10;
// 256 MiB in pieces of 16 KiB makes 16,384 pieces with no remainder, so a bare run carries exactly
// as many bytes as the download.
constexpr int64_t kPieces = kStreamSize / kPieceSize;

double ResidentMiB(pid_t process) { return bench::ResidentBytes(process) / double{1 << 20}; }

// Reads the processor clock of another process, which adds up the time of all its threads since it
// began. The result is 0 when that clock can't be had, since used starts at zero.
double ProcessorSeconds(pid_t process) {
  clockid_t clock;
  timespec used{};
  if (clock_getcpuclockid(process, &clock) == 0) clock_gettime(clock, &used);
  return static_cast<double>(used.tv_sec) + static_cast<double>(used.tv_nsec) / 1e9;
}

template <class Function>
double SecondsOf(Function function) {
  const base::TimeTicks start = base::TimeTicks::Now();
  function();
  return (base::TimeTicks::Now() - start).InSecondsF();
}

// Many are under way at a time, since the core sends what has gathered every 10 ms. The memory is
// compared with that after the first round.
void CommandsThroughTheService(benchmark::State& state) {
  constexpr int kRound = 10'000;
  constexpr int kAtOnce = 256;
  const RunningService service;
  const CommandServer server([](const CommandServer::Request& request) { return request.payload; },
                             CommandServer::kForget);
  TestHost host(ConnectToService(kLimit));
  StartCore(&host, nettrans_testing::OneService(8, {{server.item()}}));
  // The length is given because a zero byte is among the five, and a plain C string would end
  // there.
  const std::string body("\x1A\x00\x01\x02\x03", 5);
  int lost = 0;
  double resident = 0;
  for (auto _ : state) {
    // The first 256 turns only send, the next ones take a reply and then send, and the last 256,
    // from i = 10,000, only take. So each round sends 10,000 commands and awaits 10,000 replies,
    // at most 256 are under way, and none is left over for the next round.
    for (int i = 0; i < kRound + kAtOnce; ++i) {
      // The server returns each payload as it came, so a reply with any other body counts as lost.
      if (i >= kAtOnce) lost += host.Await(C::kSyncReply).body != body;
      if (i >= kRound) continue;
      host.Send(C::kServerCommand,
                R"({"serialID":"1","filterID":1,"commandID":3,"msTimeout":6000})", body);
    }
    if (resident == 0) resident = ResidentMiB(service.id());
  }
  state.SetItemsProcessed(state.iterations() * kRound);
  // The service's clock runs from its start, so what it used before the first round is included.
  // 100,000 commands for 5 seconds of processor time give 20,000.
  state.counters["per_processor_second"] =
      static_cast<double>(state.iterations() * kRound) / ProcessorSeconds(service.id());
  state.counters["lost"] = lost;
  state.counters["added_mib"] = ResidentMiB(service.id()) - resident;
}
BENCHMARK(CommandsThroughTheService)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);

// Pieces that one thread posts to the loop of a channel, and a host takes.
class BareChannel : public IPC::Listener {
 public:
  BareChannel() {
    thread_.StartWithOptions({base::MessageLoop::TYPE_IO});
    std::promise<void> opened;
    // The channel is made on the loop that will use it. The wait below keeps opened alive for the
    // task, which holds it by reference, and lets the host connect only once the server's end
    // exists.
    thread_.task_runner()->PostTask(FROM_HERE, [&] {
      channel_.emplace("bare", IPC::ChannelWin::MODE_SERVER, this);
      channel_->Connect();
      opened.set_value();
    });
    opened.get_future().wait();
    host_ = HostChannel::Connect("bare");
  }
  ~BareChannel() {
    // The channel goes on the loop where it was made, so this is posted before the thread is
    // stopped.
    thread_.task_runner()->PostTask(FROM_HERE, [this] { channel_.reset(); });
    thread_.Stop();
  }

  // Each piece needs a permit before it is posted, and the host gives one back for each piece it
  // takes. With 4 MiB that is 256 pieces waiting at most; with the whole stream there are as many
  // permits as pieces, and the poster never pauses.
  void Carry(int64_t most_waiting) {
    std::counting_semaphore<> room(most_waiting / kPieceSize);
    const std::jthread poster([&, loop = thread_.task_runner()] {
      for (int i = 0; i < kPieces; ++i) {
        room.acquire();
        // The task holds its piece by a shared pointer, so copying the task copies none of the 16
        // KiB.
        loop->PostTask(FROM_HERE, [this, piece = std::make_shared<std::string>(kPieceSize, 'x')] {
          IPC::Message message(IPC::kCommunicate);
          message.WriteString("{}");
          message.WriteString(*piece);
          channel_->Send(std::move(message));
        });
      }
    });
    for (int i = 0; i < kPieces; ++i) {
      // Returning here instead could leave the poster waiting for room, and the join at the end of
      // the scope would then never finish.
      if (!host_->Next(kLimit)) std::abort();
      room.release();
    }
  }

 private:
  void OnMessageReceived(const IPC::Message&) override {}
  void OnChannelError() override {}

  std::optional<IPC::ChannelWin> channel_;
  std::unique_ptr<HostChannel> host_;
  base::Thread thread_{"sender"};
};

// How many bytes came before the stream's end.
int64_t Download(TestHost* host, const std::string& url) {
  host->Send(C::kHttpStreamDownload, R"({"serialID":"1","url":")" + url + R"("})");
  int64_t bytes = 0;
  // An empty body marks the end of the stream. The loop also ends when no message comes in time,
  // and the caller tells the two apart by comparing the count with the size.
  while (const auto message = host->channel().Next(kLimit)) {
    if (message->type != IPC::kCommunicate) continue;
    if (message->body.empty()) break;
    bytes += std::ssize(message->body);
  }
  return bytes;
}

// The counters are speeds: ours as a share of the bare channel's, and the others in MiB/s.
void StreamThroughTheService(benchmark::State& state) {
  const RunningService service;
  const test::Nginx nginx;
  // Growing an empty file makes it read as zeros without writing 256 MiB.
  std::filesystem::resize_file(nginx.Put("large", ""), kStreamSize);
  const std::string curl = "curl -sf --noproxy '*' -o /dev/null " + nginx.Url("/large");
  if (std::system(curl.c_str()) != 0) return state.SkipWithError("curl failed");  // warms up
  TestHost host(ConnectToService(kLimit));
  StartCore(&host);
  BareChannel bare;

  double ours = 0, without_pause = 0, short_queue = 0, curls = 0;
  for (auto _ : state) {
    int64_t bytes = 0;
    const double seconds = SecondsOf([&] { bytes = Download(&host, nginx.Url("/large")); });
    if (bytes != kStreamSize) return state.SkipWithError("the download failed");
    // Only the download counts as the benchmark's time. The bare runs and curl, in the same
    // iteration, show up in the counters alone.
    state.SetIterationTime(seconds);
    ours += seconds;
    without_pause += SecondsOf([&] { bare.Carry(kStreamSize); });
    short_queue += SecondsOf([&] { bare.Carry(4 << 20); });
    curls += SecondsOf([&] { benchmark::DoNotOptimize(std::system(curl.c_str())); });
  }
  // Four iterations make 1,024 MiB, so 2 seconds of bare runs would give 512 MiB/s. All the sums
  // are for the same bytes, so the share of the speed is the inverse ratio of the times: 2 seconds
  // bare and 4 of ours give 0.5.
  const double mib = static_cast<double>(state.iterations() * (kStreamSize >> 20));
  state.SetBytesProcessed(state.iterations() * kStreamSize);
  state.counters["share_of_channel"] = without_pause / ours;
  state.counters["channel"] = mib / without_pause;
  state.counters["channel_4mib_waiting"] = mib / short_queue;
  state.counters["curl"] = mib / curls;
}
BENCHMARK(StreamThroughTheService)->Iterations(4)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace transfer

BENCHMARK_MAIN();
