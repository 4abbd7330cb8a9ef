// Both ways to find the NAT type, on loopback; the test plays the servers.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <future>
#include <regex>

#include "tests/nettrans/neighbourhood/test_client.h"
#include "tests/support/media.h"

namespace nettrans_testing {
namespace {

using testing::StartsWith;

const zenmo::SocketAddress kSeenAt = Address("127.0.0.9", 7000);
const std::string kStep1 = "30 01 01 00 10 00";
const std::string kStep2 = "30 01 02 00 10 00";
const std::string kSamePort = "31 01 01 00 00 00 00 00 58 1B 00 00 00 00 00";
const std::string kOtherPort = "31 01 01 00 00 00 00 00 59 1B 00 00 00 00 00";
const std::string kFromElsewhere = "31 01 02 00";

const std::string kType1 = "31 00 44 33 22 11 01 00 00 FF";
const std::string kProbe = "0F 00 E9 03 00 00 44 33 22 11 58 1B";

class NatTest : public testing::Test {
 protected:
  void Start(base::TimeDelta limit) {
    client_.emplace(
        TestClient::Options{.server = server_.address(), .times = {.nat_answer = limit}});
  }
  scoped_refptr<NatObserver> StartCheck(std::function<void()> then = nullptr) {
    const auto observer = zenmo::Make<NatObserver>();
    observer->then = std::move(then);
    network()->StartNatCheck(server_.address().ip, server_.address().port, observer.get());
    return observer;
  }
  std::future<int> Detect() {
    return std::async(std::launch::async, [this] { return int{network()->DetectNatType()}; });
  }
  TestClient& network() { return *client_; }

  // Returns after two passes of the command engine: these commands have no server.
  void WaitForPolls() {
    network().WaitForEarlierMessages();
    for (int i = 0; i < 2; ++i) network()->SendCommandAndWait(0, 3, "\3", 2, nullptr, nullptr, 0);
  }

  Endpoint server_;
  Endpoint elsewhere_{"127.0.0.2"};
  std::optional<TestClient> client_;
};

TEST_F(NatTest, CheckTellsTheMachineIdAndTheVersion) {
  for (const std::string id : {"0123456789abcdefXYZ", "short"}) {
    scoped_refptr<IParamsInit> params;
    Find<decltype(CreateIParamsInit)>("CreateIParamsInit")(params.Receive());
    params->SetMachineId(id.c_str());
    Start(kNever);
    StartCheck();
    const Endpoint::Datagram request = server_.Receive();
    EXPECT_THAT(request.hex, StartsWith(kStep1 + " " + ToHex((id + std::string(16, 0)).data(), 16) +
                                        " E9 03 00 00 F2 03 00 00"));
    EXPECT_EQ(FromHex(request.hex).size(), 34u);
    EXPECT_EQ(request.frame, 101);
  }
}

TEST_F(NatTest, CheckReportsOnceAndReleasesItsObserver) {
  Start(kNever);
  network().LogIn(1, kSeenAt);
  const struct {
    std::vector<std::string> replies;
    int type;
  } cases[] = {
      {{kOtherPort}, 7},
      {{"31 01 01 00 00 00 00 00 58"}, 7},
      {{kSamePort, kFromElsewhere}, 5},
      {{kFromElsewhere}, 5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.replies[0]);
    const auto observer = StartCheck();
    for (const char* no_result : {"31 01 02", "31 01 02 01"}) {
      elsewhere_.Send(network().on_loopback(), no_result);
    }
    WaitForPolls();
    EXPECT_FALSE(observer->has_result());
    for (const std::string& reply : c.replies) elsewhere_.Send(network().on_loopback(), reply);
    EXPECT_EQ(observer->WaitForResult(), c.type);
    elsewhere_.Send(network().on_loopback(), kFromElsewhere);
    WaitForPolls();
    observer->AddRef();
    EXPECT_EQ(observer->Release(), 1u);
  }
  EXPECT_EQ(network()->GetNatType(), 1);
}

TEST_F(NatTest, CheckSendsStep2OnceToAServerThatAnswersBothAlike) {
  Start(Milliseconds(200));
  network().LogIn(1, kSeenAt);
  const auto observer = StartCheck();
  for (const std::string& step : {kStep1, kStep2}) {
    const Endpoint::Datagram request = server_.Receive();
    EXPECT_THAT(request.hex, StartsWith(step));
    server_.Answer(request, kSamePort);
  }
  EXPECT_EQ(observer->WaitForResult(), 6);
  EXPECT_TRUE(server_.IsQuiet());
}

TEST_F(NatTest, CheckThatCantBeJudgedReportsAnUnknownType) {
  Start(Milliseconds(200));
  const struct {
    const char* what;
    std::function<void()> prepare;
    std::string reply;
  } cases[] = {
      {"nobody has logged in", [] {}, kSamePort},
      {"the public port isn't known", [&] { network().LogIn(1, Address("127.0.0.9", 0)); },
       kSamePort},
      {"no answer", [&] { network().LogIn(1, kSeenAt); }, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    c.prepare();
    const auto observer = StartCheck();
    const Endpoint::Datagram request = server_.Receive();
    if (!c.reply.empty()) server_.Answer(request, c.reply);
    EXPECT_EQ(observer->WaitForResult(), 3);
  }
}

TEST_F(NatTest, CheckBeginsAfreshAlsoFromItsObserver) {
  Start(kNever);
  const auto replaced = StartCheck();
  network().LogIn(1, kSeenAt);  // reaches the check under way
  server_.Answer(server_.Receive(), kSamePort);
  EXPECT_THAT(server_.Receive().hex, StartsWith(kStep2));

  scoped_refptr<NatObserver> last;
  const auto observer = StartCheck([&] {
    network()->CancelCommand(1);  // takes the engine's lock
    last = StartCheck();
  });
  server_.Answer(server_.Receive(), kSamePort);
  server_.Answer(server_.ReceiveNext(kStep2), kFromElsewhere);
  EXPECT_EQ(observer->WaitForResult(), 5);
  server_.Answer(server_.ReceiveNext(kStep1), kOtherPort);
  EXPECT_EQ(last->WaitForResult(), 7);
  EXPECT_FALSE(replaced->has_result());
}

TEST_F(NatTest, LogsOnlyIntoAFileThatIsThere) {
  const std::string folder = WorkFolder("Vadir8").AsUTF8();
  const std::string log = folder + "/nettrans_nat_check.log";
  std::filesystem::create_directory(folder);
  Start(Milliseconds(200));
  EXPECT_FALSE(std::filesystem::exists(log));

  std::ofstream{log};
  network().Restart();
  network().LogIn(1, kSeenAt);
  const auto observer = StartCheck();
  server_.Answer(server_.Receive(), kSamePort);
  observer->WaitForResult();
  const std::regex head(R"(\[\d+\]\d{4}/[1-9]\d?/[1-9]\d? \d+:\d+:\d+:\d+ )");
  EXPECT_THAT(
      std::regex_replace(test::ReadFile(log), head, "@"),
      testing::MatchesRegex("@<DoStart>natType=.,localIP=[0-9.]+,localPort=[0-9]+,peer_ip=[0-9.]+,"
                            "peer_port=0,\n"
                            "@<SetUserInfo>userID=1001,natType=1,localIP=[0-9.]+,localPort=[0-9]+,"
                            "peer_ip=127.0.0.9,peer_port=7000,\n"
                            "@<SetPeerIPPort>peer_ip=127.0.0.9,peer_port=7000,\n"
                            "@<SetCheckServerIPPort>server_ip=127.0.0.1,server_port=[0-9]+,\n"
                            "@<ParseCheckNat304Reply>nat_type=NT_RP,\n"
                            "@<IsTimeoutLastStep>timeout,\n"));
  std::filesystem::remove(log);
}

TEST_F(NatTest, DetectionTakesAMarkedAnswerAndProbesItsSender) {
  Start(kNever);
  network().LogIn(0, kSeenAt);
  auto type = Detect();
  const Endpoint::Datagram request = server_.Receive();
  EXPECT_EQ(request.hex, "29 00 E9 03 00 00 03");
  server_.Answer(request, "31 00 00 00 00 00 02 00 FF");
  server_.Answer(request, "31 00 00 00 00 00 02 00 00 FE");
  elsewhere_.Answer(request, kType1);
  EXPECT_EQ(type.get(), 1);
  EXPECT_EQ(elsewhere_.Receive().hex, kProbe);

  // The next request tells the last result, and a stop ends its wait.
  type = Detect();
  EXPECT_EQ(server_.Receive().hex, "29 00 E9 03 00 00 01");
  network()->Stop();
  EXPECT_EQ(type.get(), 1);
  EXPECT_EQ(network()->DetectNatType(), 1);
}

TEST_F(NatTest, DetectionKeepsTheTokenUntilThePublicPortIsKnown) {
  Start(kNever);
  auto type = Detect();
  server_.Answer(server_.Receive(), kType1);
  EXPECT_EQ(type.get(), 1);
  EXPECT_TRUE(server_.IsQuiet());
  network().LogIn(1, kSeenAt);
  network().LogIn(1, kSeenAt);
  EXPECT_EQ(server_.Receive().hex, kProbe);
  EXPECT_TRUE(server_.IsQuiet());
}

TEST_F(NatTest, DetectionGivesUpOnceAndStillTakesALateAnswer) {
  Start(Milliseconds(100));
  network()->SetNatType(0);
  EXPECT_EQ(network()->DetectNatType(), 3);
  network()->SetNatType(2);
  WaitForPolls();
  EXPECT_EQ(network()->GetNatType(), 2);
  server_.Answer(server_.Receive(), kType1);
  WaitUntil([&] { return network()->GetNatType() == 1; });
}

}  // namespace
}  // namespace nettrans_testing
