// Streamed downloads, by both stacks.
#include <atomic>
#include <filesystem>
#include <list>
#include <thread>

#include "tests/nettrans/http_stacks/stack_host.h"

namespace nettrans_testing {
namespace {

using base::TimeDelta;
using base::TimeTicks;
using test::Nginx;
using test::ScriptedServer;
using testing::ElementsAre;
using testing::IsEmpty;

// Far below the six seconds after which a transfer would end by itself.
constexpr TimeDelta kAtOnce = TimeDelta::FromSeconds(3);

#ifdef ZENMO_SANITIZED
constexpr size_t kLargeBody = 10'000'000;  // each copy of a byte is checked there
#else
constexpr size_t kLargeBody = 100'000'000;
#endif

// The header promises 2000 bytes and only 1000 follow, so whoever trusts Content-Length goes on
// waiting for the rest.
const std::string kHalfAnAnswer = "HTTP/1.1 200 OK\r\nContent-Length: 2000\r\n\r\n" + Counted(1000);

// Keeps the connection open and silent after the first half until the client ends its side. The
// download can then finish only by a timeout or a stop, not by a close from here.
ScriptedServer::Then StallHalfway(const test::HttpRequest&, test::TcpConnection& client) {
  client.Send(kHalfAnAnswer);
  client.ReadToEnd();
  return ScriptedServer::kClose;
}

// A receiver that takes a millisecond for so many bytes.
auto Slow(size_t bytes_per_millisecond) {
  // The closure keeps the remainder from call to call, hence mutable. At 200'000 bytes per
  // millisecond, a first block of 150'000 sleeps for 0 ms, a second makes 300'000 owed, sleeps for
  // 1 ms and leaves 100'000. Without the remainder, small blocks would cost no time at all.
  return [=, owed = size_t{0}](uint64_t, size_t size) mutable {
    owed += size;
    std::this_thread::sleep_for(std::chrono::milliseconds(owed / bytes_per_millisecond));
    owed %= bytes_per_millisecond;
  };
}

TEST_P(BothStacks, StreamsALargeBodyUnchangedToASlowReceiver) {
  const std::string song = Counted(kLargeBody);
  const Nginx nginx;
  nginx.Put("song", song);
  Download download;
  download.bytes.reserve(song.size());
  // For 100'000'000 bytes this adds up to at least 500 ms of sleep, spread over the blocks.
  download.on_data = Slow(200'000);
  StackHost host(GetParam());
  host.Stream(nginx.Url("/song"), &download);
  // Told keeps its items, so the end can still be read after the notify has been freed.
  download.freed.WaitFor(1);
  const Answer end = download.WaitForEnd();
  EXPECT_EQ(std::pair(end.result, end.status), std::pair(0, 200));
  // Compared outside of EXPECT_EQ, so that a failure prints the first 60 bytes and not the whole
  // body.
  EXPECT_TRUE(end.body == song) << end;
  EXPECT_EQ(download.total_length, static_cast<int32_t>(kLargeBody));
}

TEST_P(BothStacks, HoldsTheServerUpWhileTheReceiverIsBusy) {
  constexpr int kMegabytes = 200;
  // Atomic, because the server's handler counts while the test reads.
  std::atomic<int> sent = 0;
  ScriptedServer server([&](const test::HttpRequest&, test::TcpConnection& client) {
    // Without a Content-Length the body ends when the connection does, and the total length stays
    // unknown: -1 below.
    client.Send("HTTP/1.1 200 OK\r\n\r\n");
    const std::string megabyte(1 << 20, 'x');
    while (sent < kMegabytes && client.Send(megabyte)) ++sent;
    return ScriptedServer::kClose;
  });
  Download download;
  StackHost host(GetParam());
  // 4000 bytes per millisecond are about 4 MB per second, so the two megabytes before the stop
  // take about half a second. The stop comes from inside the data callback itself.
  download.on_data = [&, slow = Slow(4000)](uint64_t id, size_t size) mutable {
    slow(id, size);
    if (download.bytes.size() >= 2 << 20) host->StopRequest(id);
  };
  host.Stream(server.Url(), &download);
  const Answer end = download.WaitForEnd();
  EXPECT_EQ(end.result, PoolOr(23, -3));
  EXPECT_LT(end.body.size(), 3u << 20) << "what waited at the stop is dropped";
  EXPECT_EQ(download.total_length, -1);
  EXPECT_LT(sent, kMegabytes / 2) << "only the sockets and a few blocks hold bytes";
}

TEST_P(BothStacks, StreamsABodyThatInflatesAThousandfold) {
  // With "always", nginx sends zeros.gz for /zeros whether or not the client says that it accepts
  // gzip.
  const Nginx nginx({.directives = "gzip_static always;"});
  // Put makes the empty file and gives its path, which the shell then fills.
  const std::string command =
      "head -c " + std::to_string(kLargeBody) + " /dev/zero | gzip >" + nginx.Put("zeros.gz", "");
  ASSERT_EQ(std::system(command.c_str()), 0);
  Download download;
  download.bytes.reserve(kLargeBody);
  StackHost host(GetParam());
  host.Stream(nginx.Url("/zeros"), &download, {{"A", "b"}}, 3);
  const Answer end = download.WaitForEnd();
  EXPECT_EQ(end.result, 0);
  EXPECT_EQ(end.body.size(), kLargeBody);
  // An empty body would pass this line as well; the size above rules that out.
  EXPECT_EQ(end.body.find_first_not_of('\0'), end.body.npos);
}

TEST_P(BothStacks, EndsAStreamOnceHoweverManyServersFail) {
  const Nginx nginx({.directives = "if ($server_addr = 127.0.0.2) { return 500 sorry; }",
                     .addresses = {"127.0.0.1", "127.0.0.2"}});
  nginx.Put("song", "tune");
  Download found;
  Download missing;
  StackHost host(GetParam(), LocalhostAt({"127.0.0.2"}, nginx.port()));
  host.Stream(LocalhostUrl(nginx.port(), "/song"), &found);
  EXPECT_EQ(found.WaitForEnd(), (Answer{0, 200, "tune"}));
  EXPECT_THAT(host.Attempts(), ElementsAre("7(0)(500)", "0"));
  host.Stream(nginx.Url("/missing"), &missing);
  EXPECT_EQ(missing.WaitForEnd(), (Answer{0, 404}));
}

TEST_P(BothStacks, GivesNoByteTwiceWhenTheServerStalls) {
  ScriptedServer server(StallHalfway);
  Download download;
  StackHost host(GetParam(), LocalhostAt({"127.0.0.1"}, server.port()));
  const TimeTicks start = TimeTicks::Now();
  host.Stream(LocalhostUrl(server.port()), &download);
  EXPECT_EQ(download.WaitForEnd(), (Answer{PoolOr(28, -7), PoolOr(200, 0), Counted(1000)}));
  EXPECT_GE(TimeTicks::Now() - start, TimeDelta::FromSeconds(6));
  // A second attempt would start the body again after 1000 bytes were already handed over. So
  // there is one attempt and one connection, though localhost itself was left to try.
  EXPECT_THAT(host.Attempts(), ElementsAre(PoolOr("5(28)(200)", "5(-7)(0)")));
  EXPECT_EQ(server.connections(), 1);
}

TEST_P(BothStacks, StopsAStalledDownloadAtOnceAndBlamesNoServer) {
  HoldingServer server;
  std::list<Download> downloads(65);  // on two threads of the pool
  StackHost host(GetParam(), LocalhostAt({"127.0.0.1"}, server.port()));
  test::TcpConnection* last = nullptr;
  for (Download& download : downloads) {
    host.Stream(LocalhostUrl(server.port()), &download);
    // Each request is taken before the next download starts, so the last connection belongs to the
    // last download.
    last = &server.TakeRequest();
    last->Send(kHalfAnAnswer);
  }

  // The id is told with the first data, so the stop hits a transfer in the middle of its body.
  const uint64_t id = downloads.back().id.WaitFor(1)[0];
  const TimeTicks start = TimeTicks::Now();
  host->StopRequest(id);
  const Answer end = downloads.back().WaitForEnd();
  RecordProperty("stop_us", (TimeTicks::Now() - start).InMicroseconds());
  EXPECT_LT(TimeTicks::Now() - start, kAtOnce);
  EXPECT_EQ(std::pair(end.result, end.status), PoolOr(std::pair(23, 200), std::pair(-3, 0)));
  // Returns once the client has closed its side: the stop also ends the connection.
  last->ReadToEnd();

  std::vector<zenmo_network::ServerEntry> answers;
  host->ResolveUrlHost("localhost", server.port(), 0, &answers, nullptr);
  // The address from the lists still comes before localhost itself, so the stop did not count
  // against it.
  EXPECT_EQ(answers.at(0).host, "127.0.0.1");
  host.Release();
  EXPECT_FALSE(server.HasNewConnection());
  // The stopped download leaves the list, since its result is the one that no other may have.
  downloads.pop_back();
  for (Download& download : downloads) {
    for (const Answer& other : download.ends.All()) EXPECT_NE(other.result, end.result);
  }
}

TEST_P(BothStacks, DropsEverythingQuicklyAtTheLastRelease) {
  const Nginx nginx;
  // One gibibyte at 20'000 bytes per millisecond would take about 54 seconds, so neither of these
  // two downloads can be done at the release.
  std::filesystem::resize_file(nginx.Put("huge", ""), 1 << 30);
  HoldingServer stalling;
  // A list, because Download holds mutexes and can't be moved, and because adding two more must
  // leave the addresses of the first 70 valid.
  std::list<Download> downloads(70);
  StackHost host(GetParam());
  for (Download& download : downloads) {
    host.Stream(stalling.Url(), &download);
    stalling.TakeRequest().Send(kHalfAnAnswer);
  }
  for (int i = 0; i < 2; ++i) {
    Download& download = downloads.emplace_back();
    download.on_data = Slow(20'000);
    host.Stream(nginx.Url("/huge"), &download);
    download.id.WaitFor(1);
  }
  host->NonblockingCUrlGet(stalling.Url(), 0, {}, host.Completion());

  const TimeTicks start = TimeTicks::Now();
  host.Release();
  RecordProperty("release_us", (TimeTicks::Now() - start).InMicroseconds());
  EXPECT_LT(TimeTicks::Now() - start, kAtOnce);
  EXPECT_THAT(host.answers.All(), IsEmpty());
  EXPECT_THAT(downloads.back().ends.All(), IsEmpty());
  // All doesn't wait, so every notify must have been freed, and just once, by the time Release
  // returned.
  for (Download& download : downloads) EXPECT_EQ(download.freed.All().size(), 1u);
}

}  // namespace
}  // namespace nettrans_testing
