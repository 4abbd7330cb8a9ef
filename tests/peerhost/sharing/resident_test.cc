// The built service, with and without the setting that lets it stay.
#include <gmock/gmock.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utime.h>

#include <fstream>

#include "peerhost/include/service_names.h"
#include "peerhost/testing/song_database.h"
#include "tests/peerhost/requests/started_service.h"
#include "tests/support/servers/nginx.h"
#include "tests/support/servers/reserved_port.h"
#include "tests/support/servers/scripted_server.h"
#include "tests/support/waiting.h"

namespace transfer {
namespace {

using testing::HasSubstr;
using testing::Not;

// Every test starts the service as a process of its own, which takes its settings from the
// environment at its start. The variables are therefore set before ServiceProcess is created and
// removed afterwards, so that later tests do not inherit them. Hosts then open sessions and leave,
// and the tests look at the log of the scripted core, at what the hosts receive, or at the process
// itself.
class Resident : public testing::Test {
 protected:
  Resident() { setenv("ZENMO_STAY_RESIDENT", "1", 1); }
  ~Resident() override {
    unsetenv("ZENMO_STAY_RESIDENT");
    unsetenv("ZENMO_SONG_DATABASE_KEY");
  }

  // What the scripted core is told when it asks for the file of that task.
  std::string Locate(ServiceProcess& service, int task) {
    // The log keeps the earlier answers, so the wait is for one more than before, and rfind then
    // takes the newest. The result runs from the first quote to the end of that line, such as "" 0
    // 0 when there is no file.
    service.Raise(R"({"locate":{"task":)" + std::to_string(task) + "}}");
    const std::string log = service.AwaitCoreLog("OnLocalFileChecked", ++questions_);
    const size_t path = log.find('"', log.rfind("OnLocalFileChecked"));
    return log.substr(path, log.find('\n', path) - path);
  }

  // Counts over the whole test, so Locate can serve one ServiceProcess per test.
  int questions_ = 0;
};

TEST_F(Resident, TellsTheCoreWhereSharedSongsLie) {
  // The service has to get the same key that the database is written with.
  setenv("ZENMO_SONG_DATABASE_KEY", "of this installation", 1);
  const SongDatabase database(4096, "of this installation");
  const std::string song = database.MakeSong("歌.mp3");
  database.AddSongs(1, 1, song);
  database.AddSongs(2, 1, database.MakeSong("the same hash.mp3"));
  // Both songs now share one hash, and the one with the lower id is expected below.
  database.Run("UPDATE ShareFileItems SET MD5='000102030405060708090A0B0C0D0E0F'");

  ServiceProcess service;
  TestHost first(service.OpenSession());
  TestHost second(service.OpenSession());
  for (TestHost* host : {&first, &second}) host->Rest();
  first.Leave();
  // Shows that the service has dealt with the first host's leaving, without which the check below
  // would prove nothing.
  service.AwaitCoreLog("ResetTimeStat");
  second.Rest();
  EXPECT_THAT(service.CoreLog(), Not(HasSubstr("SetUploadLimit"))) << "one host is still there";
  const base::TimeTicks left = base::TimeTicks::Now();
  second.Leave();
  // As one text, so the three calls must follow each other directly and in this order.
  service.AwaitCoreLog("SetUploadLimit 20\nSetUploadChannel 1\nSetSessionActive 0\n");

  const std::string nowhere = R"("" 0 0)";
  while (Locate(service, 1) == nowhere && base::TimeTicks::Now() - left < kLimit) usleep(200'000);
  // The list is not read before five seconds have passed without a host. The time was taken before
  // Leave, so the measured span cannot come out too short.
  EXPECT_GE(base::TimeTicks::Now() - left, base::TimeDelta::FromSeconds(5));
  const std::string found = '"' + song + R"(" 4194304 0)";
  EXPECT_EQ(Locate(service, 1), found);
  EXPECT_EQ(Locate(service, 2), nowhere);

  TestHost next(service.OpenSession());
  EXPECT_EQ(Locate(service, 1), found) << "the table outlasts the list";
  // Sets the modification time to now. Path and size are unchanged, yet the file no longer counts
  // as the song in the database.
  utime(song.c_str(), nullptr);
  EXPECT_EQ(Locate(service, 1), nowhere);
  // The next host is still connected, and the service has to end properly all the same.
  kill(service.id(), SIGTERM);
  EXPECT_EQ(service.WaitForExitCode(), 0);
}

TEST_F(Resident, ServesOneHostAfterTheOtherUntilASignalComes) {
  ServiceProcess service("", "nettrans.so");
  TestHost first(service.OpenSession());
  StartCore(&first);
  first.Leave();
  // Two rounds, since a core that survived one change of hosts could still fail at the second.
  // Each host leaves at the end of its round.
  for (int i = 0; i < 2; ++i) {
    TestHost next(service.OpenSession());
    next.Send(CC::kInitialise, R"({"userID":1002})");
    next.Await(CC::kNetworkStatus);
    EXPECT_NE(next.Await(CC::kLocalNetwork).Integer("port"), 0);
  }
  kill(service.id(), SIGTERM);
  EXPECT_EQ(service.WaitForExitCode(), 0);
}

TEST_F(Resident, HttpReportsReachEveryHostAlsoOnceTheLatestHasLeft) {
  ServiceProcess service("", "nettrans.so");
  TestHost first(service.OpenSession());
  StartCore(&first);
  TestHost latest(service.OpenSession());
  latest.Send(CC::kInitialise);
  latest.Await(CC::kNetworkStatus);
  // The first host asks each time, though the other one connected later. The report is what
  // counts, not whether the fetch succeeds.
  const auto fetch = [&] {
    const std::string url = "http://127.0.0.1:" + std::to_string(test::ReservedPort().number());
    first.Send(C::kCurlGet, R"({"serialID":"5","url":")" + url + R"("})");
    EXPECT_EQ(first.Await(TC::kHttpRequestReport).String("domain"), "127.0.0.1");
  };
  fetch();
  latest.Await(TC::kHttpRequestReport);
  latest.Leave();
  // Fails if reports were bound to the latest host, which is gone now.
  fetch();
}

TEST_F(Resident, AStreamEndsWithItsHost) {
  // As a radio station, it never ends by itself.
  test::ScriptedServer station([](const test::HttpRequest&, test::TcpConnection& client) {
    // Without a length in the header, the client has to read on until the connection closes.
    // Sending fails once the service has hung up, and that ends the loop.
    client.Send("HTTP/1.1 200 OK\r\n\r\n");
    while (client.Send(std::string(1000, 'x'))) usleep(20'000);
    return test::ScriptedServer::kClose;
  });
  const struct {
    C request;
    HttpStack stack;
  } cases[] = {
      {C::kHttpStreamDownload, HttpStack::kPool},
      {C::kHttpStreamDownload, HttpStack::kUrlRequests},
      {C::kHttpRequest, HttpStack::kPool},  // by the core's own client
  };
  int ended = 0;
  for (const auto& c : cases) {
    ServiceProcess service("", "nettrans.so");
    TestHost host(service.OpenSession());
    StartCore(&host, {}, c.stack);
    host.Send(c.request, R"({"serialID":"5","msTimeout":0,"blockReply":true,"url":")" +
                             station.Url() + R"("})");
    // The stream must be flowing before the host leaves, or there would be nothing to end.
    host.Await(C::kHttpStream);
    host.Leave();
    // One station serves the three cases, so the ends add up.
    station.WaitForEnds(++ended);
  }
}

#ifndef ZENMO_SANITIZED  // which keeps freed memory
TEST_F(Resident, ReturnsTheMemoryOfWhatAHangingHostDidNotTake) {
  const test::Nginx nginx;
  nginx.Put("large", std::string(200'000'000, 'x'));
  ServiceProcess service("", "nettrans.so");
  // The second number in statm is the resident size in pages.
  const auto megabytes = [&] {
    int64_t size = 0, resident = 0;
    std::ifstream("/proc/" + std::to_string(service.id()) + "/statm") >> size >> resident;
    return resident * getpagesize() / 1'000'000;
  };
  TestHost host(service.OpenSession());
  StartCore(&host);

  // Opens a second session by hand, because a TestHost would take what it is sent.
  const auto first_channel = HostChannel::Connect(ListenChannelName(service.id()));
  first_channel->Send(IPC::kListenConnect);
  const std::string session = first_channel->Next(kLimit)->text;
  // As this loop does not run, the channel below does not read, and the service has to keep the
  // response in its memory. Loop and listener are declared before the channel and so outlive it.
  const base::MessageLoopForIO never_runs(base::MessageLoop::TYPE_IO);
  struct : IPC::Listener {
    void OnMessageReceived(const IPC::Message&) override {}
  } nobody;
  IPC::ChannelWin hanging(session, IPC::ChannelWin::MODE_CLIENT, &nobody);
  hanging.Connect();
  IPC::Message request(IPC::kCommunicate);
  request.WriteString(R"({"type":78,"serialID":"5","url":")" + nginx.Url("/large") + R"("})");
  request.WriteString("");
  hanging.Send(std::move(request));
  // Most of the 200 MB must have piled up first, otherwise the fall below 50 would show nothing.
  test::WaitUntil([&] { return megabytes() > 150; });
  hanging.Close();
  host.Leave();
  test::WaitUntil([&] { return megabytes() < 50; });
}
#endif

TEST_F(Resident, AHostGetsItsSessionWhileAnotherLeaves) {
  ServiceProcess service;
  TestHost leaving(service.OpenSession());
  leaving.Rest();
  // Connects while the other host is still there, and asks for a session only after the service
  // has begun to wind down. Connect may fail at first and is repeated.
  std::unique_ptr<HostChannel> next;
  while (!next) next = HostChannel::Connect(ListenChannelName(service.id()));
  leaving.Leave();
  service.AwaitCoreLog("SetSessionActive 0");
  next->Send(IPC::kListenConnect);
  EXPECT_TRUE(next->Next(kLimit));
}

TEST_F(Resident, WithoutTheSettingTheServiceEndsWithItsHost) {
  unsetenv("ZENMO_STAY_RESIDENT");
  // The temporary object is gone after this line, but its file stays.
  const std::string database = SongDatabase().path().AsUTF8();
  chmod(database.c_str(), 0400);
  ServiceProcess service;
  // The host is a temporary too, so it leaves at the end of the statement.
  TestHost(service.OpenSession()).Rest();
  EXPECT_EQ(service.WaitForExitCode(), 0);
  EXPECT_THAT(service.CoreLog(), Not(HasSubstr("SetUploadLimit")));
  struct stat status;
  stat(database.c_str(), &status);
  EXPECT_EQ(status.st_mode & 0777, 0400u) << "opening it would have allowed writing";
}

}  // namespace
}  // namespace transfer
