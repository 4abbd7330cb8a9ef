// The service measures its line. The handler is in the test's own process, with shorter waits.
#include "peerhost/service/bandwidth_run.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <future>
#include <thread>

#include "common/data_folder.h"
#include "peerhost/bandwidth_test/bandwidth_schedule.h"
#include "peerhost/service/transfer_handler.h"
#include "platform/base/files.h"
#include "platform/win32/private_profile.h"
#include "tests/peerhost/requests/started_service.h"
#include "tests/peerhost/routes/routed_fixture.h"
#include "tests/support/servers/scripted_server.h"
#include "tests/support/stay_off_the_network.h"
#include "tests/support/threads.h"
#include "tests/support/waiting.h"

namespace transfer {
namespace {

using base::TimeDelta;
using test::ScriptedServer;
using zenmo_network::BandwidthWaits;

constexpr BandwidthWaits kNoWaits{TimeDelta(), TimeDelta(), TimeDelta()};
// The first wait stays: in it the host connects and starts the core.
constexpr BandwidthWaits kShortWaits{.after_pings = TimeDelta::FromMilliseconds(200),
                                     .after_download = TimeDelta::FromMilliseconds(500)};

base::FilePath File() { return GetDataFolder(L"network_log/network_bandwidth_test.ini"); }

// Steps are counted for the whole process. Among other tests this runs the present one in a
// process of its own, and says true.
bool RanInItsOwnProcess() {
  const testing::UnitTest& all = *testing::UnitTest::GetInstance();
  if (all.test_to_run_count() == 1) return false;
  const testing::TestInfo& test = *all.current_test_info();
  const std::string command = "/proc/" + std::to_string(getpid()) + "/exe --gtest_brief=1 " +
                              "--gtest_filter=" + test.test_suite_name() + "." + test.name();
  EXPECT_EQ(std::system(command.c_str()), 0);
  return true;
}

class Handler {
 public:
  explicit Handler(const BandwidthWaits& waits) {
    EXPECT_TRUE(handler_->LoadNetworkCore());
    handler_->set_exit_callback([] {});
    handler_->set_bandwidth_waits(waits);
    handler_->Start();
    host_.emplace(ConnectToService(kLimit));
  }
  ~Handler() { handler_->Stop(); }

  TestHost& host() { return *host_; }
  std::string Figures() {
    host_->Send(CC::kBandwidth, R"({"serialID":"5"})");
    return host_->Await(CC::kReply).text;
  }

 private:
  const scoped_refptr<TransferHandler> handler_ = TransferHandler::Create();
  std::optional<TestHost> host_;
};

std::string Figures(int upload, int download) {
  return R"({"downloadBandwidth":)" + std::to_string(download) +
         R"(,"serialID":"5","type":74,"uploadBandwidth":)" + std::to_string(upload) + "}";
}

void SetContentHost(const ScriptedServer& server) {
  setenv("ZENMO_CONTENT_HOST", ("127.0.0.1:" + std::to_string(server.port())).c_str(), 1);
}

using Bandwidth = Routed;

TEST_F(Bandwidth, AWholeRunPingsDownloadsAndIsRecorded) {
  if (RanInItsOwnProcess()) return;
  ScriptedServer server([](const test::HttpRequest&, test::TcpConnection& client) {
    std::this_thread::sleep_for(std::chrono::milliseconds(250));
    client.Send(test::HttpAnswer(200, "not quite 200 kilobytes"));
    return ScriptedServer::kClose;
  });
  SetTestServers();
  SetContentHost(server);
  const time_t start = std::time(nullptr);
  {
    Handler service(kShortWaits);
    StartCore(&service.host());
    EXPECT_EQ(service.host().Await(CC::kBandwidth).text, R"({"type":116,"uploadBandwidth":1000})");
    EXPECT_EQ(Count("pings"), 20);

    const int speed = service.host().Await(CC::kBandwidth).Integer("downloadBandwidth");
    RecordProperty("downloadBandwidth", speed);
    EXPECT_LE(speed, 800);
    EXPECT_GE(speed, 200);  // above 700 on an idle machine
    EXPECT_THAT(service.Figures(), testing::ContainsRegex(R"(dth":[2-8][0-9][0-9],.*dth":1000)"));
  }
  const std::vector<test::HttpRequest> requests = server.WaitForRequests(5);
  EXPECT_EQ(requests.size(), 5u);
  EXPECT_EQ(requests[0].target, "/M01/200k/00/6C/E4/006CE4BE908DD5918214ED0B833A9563.mp3");
  const int64_t completed =
      std::stoll(GetPrivateProfileString(L"bandwidth", L"completed", L"0", File()));
  EXPECT_GT(completed, start);
  EXPECT_LE(completed, base::Time::Now().ToTimeT());

  Handler next(kNoWaits);
  EXPECT_EQ(next.Figures(), Figures(-1, -1));
  EXPECT_EQ(Count("echoes"), 8 + 20);
}

TEST_F(Bandwidth, NoTestServersAndAnErrorPageGiveNoFigures) {
  if (RanInItsOwnProcess()) return;
  ScriptedServer server(test::HttpAnswer(404, "no such file"));
  SetContentHost(server);
  Handler service(kShortWaits);
  StartCore(&service.host());
  EXPECT_EQ(service.host().Await(CC::kBandwidth).Integer("uploadBandwidth"), -1);
  EXPECT_EQ(service.host().Await(CC::kBandwidth).Integer("downloadBandwidth"), -1);
  EXPECT_EQ(service.Figures(), Figures(-1, -1));
  EXPECT_EQ(server.WaitForRequests(5).size(), 5u);
  EXPECT_EQ(Count("echoes"), 0);
  EXPECT_TRUE(base::PathExists(File()));
}

TEST_F(Bandwidth, WithTheDefaultSettingsNothingIsSentOrWritten) {
  {
    Handler service(kNoWaits);
    EXPECT_EQ(service.Figures(), Figures(-1, -1));
    EXPECT_THAT(service.host().Rest(),
                testing::Not(testing::Contains(testing::HasSubstr("Bandwidth"))));
  }
  EXPECT_EQ(Count("echoes"), 0);
  EXPECT_FALSE(base::PathExists(File().DirName()));
}

TEST_F(Bandwidth, AFigureAfterTheStopStartsAndRecordsNothing) {
  for (int i = 0; i < 3; ++i) Silence(i);
  SetTestServers();
  SessionList sessions;
  BandwidthRun run(&sessions);
  run.set_waits(kNoWaits);
  base::Thread listener("listener");
  listener.Start();
  const auto run_on_listener = [&](const base::Closure& task) {
    const auto done = std::make_shared<std::promise<void>>();
    listener.task_runner()->PostTask(FROM_HERE, [task, done] {
      task();
      done->set_value();
    });
    done->get_future().wait();
  };
  run_on_listener([&] { run.StartIfDue(nullptr); });
  WaitForEchoes(1);
  run_on_listener([&] { run.Stop(); });  // the cut trace reports -1
  listener.Stop();

  EXPECT_FALSE(base::PathExists(File()));
  EXPECT_TRUE(test::Eventually([] { return !test::HasThread("DownloadBandwid"); }));
}

TEST(BandwidthSchedule, ARunIsDueByItsFile) {
  const base::Time now = base::Time::FromTimeT(1'000'000);
  const struct {
    const char* lines;
    bool due;
  } cases[] = {
      {"", true},
      {"config=0", false},
      {"completed=395201", false},
      {"completed=395200", true},
      {"completed=1000000", false},
      {"completed=1000001", true},
      {"completed=999999 or so", true},
      {"completed=-9223372036854775808", true},
      {"completed=999990\ntime_limit=10", true},
      {"completed=999990\ntime_limit=11", false},
      {"completed=999990\ntime_limit=often", false},
  };
  EXPECT_FALSE(zenmo_network::IsBandwidthRunDue(now)) << "without any host";
  setenv("ZENMO_TEST_SERVER_B", "127.0.0.1", 1);
  for (const auto& c : cases) {
    WriteBandwidthFile(c.lines);
    EXPECT_EQ(zenmo_network::IsBandwidthRunDue(now), c.due) << c.lines;
  }

  WriteBandwidthFile("time_limit=10");
  zenmo_network::RecordBandwidthRun(now);
  EXPECT_THAT(GetPrivateProfileSection(L"bandwidth", File()),
              testing::UnorderedElementsAre(L"time_limit=10", L"completed=1000000"));
  WriteBandwidthFile("");
  test::StayOffTheNetwork();
}

}  // namespace
}  // namespace transfer
