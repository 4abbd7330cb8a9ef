// The check of a download from peers.
#include <gmock/gmock.h>
#include <poll.h>
#include <stdlib.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "nettrans/own_http/codec/body_frame.h"
#include "nettrans/testing/command_server.h"
#include "nettrans/testing/text_bytes.h"
#include "nettrans/udp/udp_socket.h"
#include "platform/base/strings.h"
#include "tests/peerhost/diagnosis/diagnosis.h"
#include "tests/support/servers/scripted_server.h"

namespace transfer {
namespace {

using namespace zenmo_network::detail;
using base::StringPrintf;
using nettrans_testing::BytesOf;
using nettrans_testing::TextFromHex;
using nettrans_testing::TextOf;
using test::ScriptedServer;
using testing::Contains;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

constexpr char kHashText[] = "000102030405060708090A0B0C0D0E0F";
const std::string kHash = TextFromHex(kHashText);
const std::string kRequest =
    DetectRequest(4, {{"p2p.hash", kHashText}, {"zenmo_service.app_id", 0x1234}});
const std::string kUser = Raw<uint32_t>(1001);
const std::string kVersion = Raw<uint16_t>(1010);

// A server or a peer, with the same port for datagrams and for HTTP.
class Station {
 public:
  struct Arrival {
    std::string body;
    bool over_http;
    base::TimeTicks time;
  };
  // Gives the replies, of which HTTP carries the first.
  using Script = std::function<std::vector<std::string>(const Arrival&)>;

  explicit Station(Script script = nullptr, const char* ip = "127.0.0.1")
      : script_(std::move(script)) {
    do {
      udp_.Stop();
      http_.emplace(
          [this](const test::HttpRequest& request, test::TcpConnection& client) {
            const auto replies =
                Take(TextOf(DecodeBodyFrame(BytesOf(request.body)).value().data), true);
            if (!replies.empty())
              client.Send(test::HttpAnswer(200, TextOf(BuildScrambledFrame(BytesOf(replies[0])))));
            return ScriptedServer::kKeepOpen;
          },
          ip);
    } while (!udp_.Start(port()) || udp_.local_port() != port());
  }

  uint16_t port() const { return http_->port(); }
  zenmo_network::ServerItemInfo item() const { return {"127.0.0.1", "", port(), port(), 0}; }
  // As a lookup's reply names it.
  std::string Owner(int32_t peer_id, char nat_type) const {
    return Owner(peer_id, nat_type, port());
  }
  static std::string Owner(int32_t peer_id, char nat_type, uint16_t port) {
    return Raw(peer_id) + TextFromHex("7F000001") + Raw(port) + nat_type + "\4\5\6";
  }

  // All so far, once there are so many or after half a minute.
  std::vector<Arrival> Await(size_t count) {
    std::unique_lock hold(mutex_);
    arrived_.wait_for(hold, std::chrono::seconds(30), [&] { return arrivals_.size() >= count; });
    return arrivals_;
  }

 private:
  std::vector<std::string> Take(std::string body, bool over_http) {
    std::lock_guard hold(mutex_);
    arrivals_.push_back({std::move(body), over_http, base::TimeTicks::Now()});
    arrived_.notify_all();
    return script_ ? script_(arrivals_.back()) : std::vector<std::string>();
  }

  const Script script_;
  std::mutex mutex_;
  std::condition_variable arrived_;
  std::vector<Arrival> arrivals_;
  std::optional<ScriptedServer> http_;
  UdpClient udp_{[this](zenmo_network::RecvPackage message) {
    for (const auto& reply : Take({message.data(), message.data() + message.length()}, false)) {
      const uint8_t type = reply.size() > kLargestFramePayload ? kInFragments : kWithCrc32;
      udp_.Send(type, message.socket, message.serial, BytesOf(reply));
    }
  }};
};

std::string Owners(const std::vector<std::string>& owners) {
  std::string reply = Raw<uint16_t>(299) + '\0' + kHash + Raw<uint16_t>(144) + Raw(0) +
                      Raw<uint16_t>(owners.size());
  for (const std::string& owner : owners) reply += owner;
  return reply + '\0';
}

// What peer 11, who has a file of 5000 bytes, answers.
std::string Serve(const Station::Arrival& request) {
  if (request.body[0] != 52) {
    return Raw<uint16_t>(51) + kHash + Raw(5000) + Raw(11) + TextFromHex("000004") + "song";
  }
  const std::string block = request.body.substr(24) + Raw<uint16_t>(1024);
  return Raw<uint16_t>(6) + kHash + Raw(11) + '\0' + (request.over_http ? "unused" + block : block);
}

Station::Script Always(std::vector<std::string> replies) {
  return [replies](const Station::Arrival&) { return replies; };
}

// Every shorter beginning, and then the whole.
std::vector<std::string> CutAndWhole(const std::string& reply) {
  std::vector<std::string> replies;
  for (size_t size = 1; size <= reply.size(); ++size) replies.push_back(reply.substr(0, size));
  return replies;
}

TEST(Peers, OneDeliversAndTheOtherIsGivenUp) {
  Station good([](const auto& request) { return std::vector(2, Serve(request)); });
  Station silent;
  Station lookup(Always({Owners({good.Owner(11, 0), silent.Owner(12, 0), good.Owner(11, 0)})}));
  StartedService service(ServerOf(44, lookup.item()));
  const base::TimeTicks start = base::TimeTicks::Now();
  Diagnosis run = Diagnose(&service.host, kRequest);
  EXPECT_GE((base::TimeTicks::Now() - start).InMilliseconds(), 12'000);

  const char nat_type = OwnNatType(&service.host);
  const std::string asked = lookup.Await(1).at(0).body;
  const std::string tool = "\x0Fnet detect tool";
  EXPECT_THAT(asked, StartsWith(TextFromHex("2B0101") + kVersion + kUser +
                                TextFromHex("0000010000002000")));
  const std::string rest =
      TextFromHex("3412") + nat_type + kHash + tool + tool + TextFromHex("000000000000013003");
  const char padding = asked.at(49 + rest.size());
  EXPECT_EQ(asked.substr(49), rest + padding + std::string(padding, '\0'));

  std::vector<std::string> bodies;
  for (const auto& arrival : good.Await(3)) bodies.push_back(arrival.body);
  const std::string checksum = Raw<uint16_t>(50) + kHash + Raw(0) + kUser + Raw(0) + nat_type +
                               Raw<uint16_t>(0) + kVersion + '\0';
  const std::string block = Raw<uint16_t>(52) + kHash + kUser + TextFromHex("0001");
  EXPECT_THAT(bodies, ElementsAre(checksum, block + Raw(0), block + Raw(4)));

  const auto unanswered = silent.Await(4);
  ASSERT_EQ(unanswered.size(), 4u);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(unanswered[i].body, checksum);
    EXPECT_EQ(unanswered[i].over_http, i >= 2);
    EXPECT_GE((unanswered[i].time - start).InMilliseconds(), 3000 * i);
  }

  const std::string rule = "- " + std::string(119, '=');
  const std::vector<std::string> end(run.lines.end() - 8, run.lines.end());
  EXPECT_THAT(
      end,
      ElementsAre(
          rule, StartsWith("-     PeerID                 Host:Port            State|"),
          ContainsRegex(
              R"(11 +127.0.0.1:[0-9]+ +FINISH\| +ALLOW +[0-9]{1,4}\|( +1 +[0-9]{1,4}){2}$)"),
          StringPrintf("-         12            127.0.0.1:%-10d CONNECTING|  NO_REPLY 4294967295|"
                       "         0 4294967295          0 4294967295",
                       silent.port()),
          rule, "2/3", "# 检测 P2P 下载 结束", "7/3"));
  RecordProperty("row", end[2]);
  EXPECT_EQ(
      run.results[2],
      R"({"contents":[{"result":"成功","test":"p2p下载"}],"testid":2,"testname":"检测 P2P 下载"})");
}

TEST(Peers, RepliesThatAreCutShortAreDropped) {
  Station peer([](const auto& request) { return CutAndWhole(Serve(request)); });
  Station lookup(Always(CutAndWhole(Owners({peer.Owner(11, 1)}))));
  StartedService service(ServerOf(44, lookup.item()));
  const std::string at = "peerAddr=127.0.0.1:" + std::to_string(peer.port());
  EXPECT_THAT(
      Diagnose(&service.host, kRequest).lines,
      testing::UnorderedElementsAre(
          "# ", "# 检测 P2P 下载", "# 测试普通文件下载",
          StringPrintf("- [Seafile请求(第1次)]Server index=0,Method=UDP,Host=127.0.0.1,Port=%d",
                       lookup.port()),
          "- [seafile response success]owner count=1",
          StringPrintf("- [peer "
                       "info]peerIP=127.0.0.1,peerPort=%d,peerID=11,natType=1,isp=4,sourceType=5,"
                       "downloadType=6",
                       peer.port()),
          "- moreResult=0", "- [CheckSum]peerID=11," + at + ",timeoutCount=1",
          "- [ReplyFromSource]peerID:11," + at + ",errorCode=ALLOW",
          "- [RequestBlock]peerID=11," + at + ",blockID=0,timeoutCount=1",
          "- [RequestBlock]peerID=11," + at + ",blockID=4,timeoutCount=1",
          "- [BlockFromSource]peerID=11," + at + ",blockID=0,blockSize=1024,useHttp=0]",
          "- [BlockFromSource]peerID=11," + at + ",blockID=4,blockSize=1024,useHttp=0]",
          HasSubstr("==="), HasSubstr("PeerID"), HasSubstr("FINISH"), HasSubstr("==="), "2/3",
          "# 检测 P2P 下载 结束", "7/3"));
}

TEST(Peers, AnOwnerBehindANatIsCalledThroughItsRelayOrTheServer) {
  Station relay, server;
  const std::string without_address = Raw(14) + std::string(6, '\0') + "\3\4\5\6";
  Station lookup(Always({Owners({relay.Owner(13, 3), without_address})}));
  auto lists = ServerOf(44, lookup.item());
  lists.merge(ServerOf(42, server.item()));
  StartedService service(lists);
  const uint32_t own_ip = OwnPublicIp(&service.host);
  service.host.Send(CC::kStartDetect, kRequest);

  const std::string begin = Raw<uint16_t>(42) + kHash + Raw(0) + kUser + Raw(own_ip);
  const std::string end = Raw(0) + Raw<uint16_t>(0) + kVersion + '\0';
  const std::string direct = server.Await(1).at(0).body;
  ASSERT_EQ(direct.size(), 45u);
  const std::string own_port = direct.substr(30, 2);
  EXPECT_NE(own_port, Raw<uint16_t>(0));
  EXPECT_EQ(direct, begin + own_port + Raw(14) + end);
  const std::string relayed = relay.Await(1).at(0).body;
  EXPECT_THAT(relayed, StartsWith(Raw<uint16_t>(305)));
  EXPECT_THAT(relayed, HasSubstr(begin + own_port + Raw(13) + end));

  service.host.Send(CC::kStopDetect);
  const Diagnosis run = AwaitDiagnosis(&service.host);
  EXPECT_THAT(run.lines, Contains("- [CallMe]peerID=14,peerAddr=0.0.0.0:0,timeoutCount=1]"));
  EXPECT_THAT(std::vector(run.lines.end() - 3, run.lines.end()),
              ElementsAre("2/2", "# 检测 P2P 下载 结束", "6/3"));
}

TEST(Peers, TheLookupGoesOnOverHttpAndThenToTheContentServer) {
  // Gives blocks only over HTTP, which the third attempt uses.
  Station peer([](const auto& request) {
    const bool ignored = request.body[0] == 52 && !request.over_http;
    return std::vector(ignored ? 0 : 1, Serve(request));
  });
  Station lookup(Always({Raw<uint16_t>(299) + '\0' + kHash + Raw<uint16_t>(145) + Raw(8)}));
  Station cdn(Always({Owners({peer.Owner(11, 0)})}), "127.0.1.1");
  setenv("ZENMO_LOOKUP_CDN_HOST", ("127.0.%d.1:" + std::to_string(cdn.port())).c_str(), 1);
  StartedService service(ServerOf(44, lookup.item()));
  unsetenv("ZENMO_LOOKUP_CDN_HOST");
  const Diagnosis run = Diagnose(&service.host, kRequest);

  EXPECT_THAT(run.lines, Contains("- [seafile response failed]errCode=145,errBitmap=8").Times(3));
  EXPECT_TRUE(lookup.Await(3).at(2).over_http);
  EXPECT_THAT(
      run.lines,
      Contains(StringPrintf(
          "- [Seafile请求(第4次)]Server index=0,Method=CDN,Host=127.0.1.1,Port=%d", cdn.port())));
  EXPECT_THAT(run.lines, Contains("- [CDN seafile response success]owner count=1"));
  EXPECT_THAT(run.lines, Contains(HasSubstr("blockID=4,blockSize=1024,useHttp=1]")));
  EXPECT_THAT(run.lines, Contains("2/3"));
}

// The way of the datagrams to a station and back. All lines of a test lose one together.
class LossyLine {
 public:
  LossyLine(const Station& station, std::atomic<int>* until_loss)
      : station_{zenmo::StringToSockAddr("127.0.0.1"), station.port()}, until_loss_(*until_loss) {}

  uint16_t port() const { return socket_->port(); }

 private:
  void Run(const std::stop_token& stop) {
    zenmo::SocketAddress service = {};
    uint8_t buffer[2048];
    while (!stop.stop_requested()) {
      pollfd readable{socket_->descriptor(), POLLIN, 0};
      poll(&readable, 1, 10);
      zenmo::SocketAddress from;
      std::span<const uint8_t> datagram;
      while (socket_->ReceiveFrom(buffer, &from, &datagram)) {
        const bool to_service = from == station_;
        if (!to_service) service = from;
        if (--until_loss_ != 0) socket_->SendTo(to_service ? service : station_, datagram);
      }
    }
  }

  const zenmo::SocketAddress station_;
  std::atomic<int>& until_loss_;
  const std::shared_ptr<UdpSocket> socket_ = UdpSocket::Open(0);
  std::jthread thread_{[this](std::stop_token stop) { Run(stop); }};
};

class LostDatagram : public testing::TestWithParam<int> {};

// The request to the lookup server and its answer in two fragments; the checksum's and two blocks'
// requests, each with its answer.
INSTANTIATE_TEST_SUITE_P(Peers, LostDatagram, testing::Range(1, 10));

TEST_P(LostDatagram, IsMadeUpForByTheNext) {
  std::atomic<int> until_loss = GetParam();
  Station peer([](const auto& request) { return std::vector(1, Serve(request)); });
  LossyLine to_peer(peer, &until_loss);
  Station lookup(Always({Owners(std::vector(150, peer.Owner(11, 0, to_peer.port())))}));
  LossyLine to_lookup(lookup, &until_loss);
  StartedService service(ServerOf(44, {"127.0.0.1", "", to_lookup.port(), 0, 0}));
  const Diagnosis run = Diagnose(&service.host, kRequest);

  EXPECT_LE(until_loss, 0);
  if (GetParam() <= 3) {
    EXPECT_THAT(run.lines, Contains(StartsWith("- [Seafile超时(第1次)]")));
  }
  EXPECT_THAT(run.lines, Contains(ContainsRegex(R"(FINISH\| +ALLOW.*\|( +1 +[0-9]+){2}$)")));
  EXPECT_THAT(run.lines, Contains("2/3"));
}

TEST(Peers, ANetworkWithoutUdpNeedsOnlyHttp) {
  Station peer([](const auto& request) { return std::vector(request.over_http, Serve(request)); });
  Station lookup([&](const auto& request) {
    return std::vector(request.over_http, Owners({peer.Owner(11, 0)}));
  });
  StartedService service(ServerOf(44, lookup.item()));
  EXPECT_THAT(Diagnose(&service.host, kRequest).lines, Contains("2/3"));
}

TEST(Peers, ALookupServerMayBeListedByItsName) {
  Station peer([](const auto& request) { return std::vector(1, Serve(request)); });
  Station lookup(Always({Owners({peer.Owner(11, 0)})}));
  StartedService service(ServerOf(44, {"localhost", "", lookup.port(), 0, 0}));
  EXPECT_THAT(Diagnose(&service.host, kRequest).lines, Contains("2/3"));
}

}  // namespace
}  // namespace transfer
