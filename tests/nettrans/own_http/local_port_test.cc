// What peers and web pages get from the port that the network core listens on.
#include <gmock/gmock.h>
#include <linux/capability.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <filesystem>

#include "nettrans/network_impl.h"
#include "tests/nettrans/own_http/http_host.h"
#include "tests/support/media.h"

namespace nettrans_testing {
namespace {

const std::string kPolicy =
    "<?xml version=\"1.0\"?><cross-domain-policy><allow-access-from domain=\"localhost\" "
    "to-ports=\"*\"/></cross-domain-policy>";
// The length is that of kScrambledFrame: 30 hex digits make 15 bytes.
const std::string kFramedPost = "POST / HTTP/1.1\r\nContent-Length: 15\r\n\r\n" + kScrambledFrame;

// From now on this thread, and those that it starts, can't have ports below 1024.
void BindAsANormalUser() {
  // Version 3 of the header goes with two data structs of 32 bits per set, so a single one would
  // be overrun. CAP_NET_BIND_SERVICE is number 10 and therefore sits in the first. The pid of 0
  // means the calling thread, and threads started later inherit its sets; this has to run before
  // the host starts its own.
  __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
  __user_cap_data_struct sets[2];
  ASSERT_EQ(syscall(SYS_capget, &header, sets), 0);
  sets[0].effective &= ~CAP_TO_MASK(CAP_NET_BIND_SERVICE);
  ASSERT_EQ(syscall(SYS_capset, &header, sets), 0);
}

// The body and the type that curl gets.
std::string CurlPolicy(int32_t port) {
  // The -q has to be the first option to keep curl from reading its configuration file, and the
  // empty -x overrides a proxy from the environment. With -f an HTTP error counts as a failure.
  // The -w text follows the body after a space, which is why callers compare with the policy plus
  // " text/xml". The path is in mixed case, and the policy has to come all the same.
  const std::string path = test::PathForMedia("curl.out");
  const std::string command =
      "curl -qsf -x '' -w ' %{content_type}' http://127.0.0.1:" + std::to_string(port) +
      "/CrossDomain.XML >'" + path + "'";
  return system(command.c_str()) == 0 ? test::ReadFile(path) : "failed";
}

TEST(LocalPort, GivesThePolicyAlsoAfterGarbageAndIdleConnections) {
  BindAsANormalUser();
  HttpHost host;
  const int32_t port = host.network->GetLocalPort();
  std::vector<TcpConnection> others;
  // The first 20 connections send from 0 to 95,000 random bytes, those with an odd number after a
  // valid request line. The other 200 send nothing. The vector keeps the test's end of them open
  // while curl asks.
  for (int i = 0; i < 220; ++i) {
    others.push_back(TcpConnection::Connect(port).value());
    if (i >= 20) continue;
    std::string garbage(i * 5000, 0);
    base::RandBytes(garbage.data(), garbage.size());
    others.back().Send((i % 2 ? "GET / HTTP/1.1\r\n" : "") + garbage);
  }
  // The raw request below is answered with these 116 bytes and a closing zero byte, hence the read
  // of 117.
  EXPECT_EQ(kPolicy.size(), 116u);
  EXPECT_EQ(CurlPolicy(port), kPolicy + " text/xml");

  auto page = TcpConnection::Connect(port);
  page->Send(std::string("<policy-file-request/>") + '\0');
  EXPECT_EQ(page->Read(117), kPolicy + '\0');
}

// Each of them would stay for as long as it likes: it keeps sending.
TEST(LocalPort, LeavesRoomForTheHostHoweverManyPeersConnect) {
  // The 2000 peers live in this process and take a descriptor each, more than a usual soft limit
  // of 1024 allows. The new limit can't exceed the hard one, hence the minimum. The old limit
  // comes back at the end of the test.
  rlimit before;
  getrlimit(RLIMIT_NOFILE, &before);
  const rlimit enough_for_the_peers{std::min<rlim_t>(4096, before.rlim_max), before.rlim_max};
  setrlimit(RLIMIT_NOFILE, &enough_for_the_peers);
  ScriptedServer server(HttpAnswer(200, "page"));
  HttpHost host;
  // The iterator's own descriptor is counted as well, but in both counts, so it drops out of the
  // difference.
  const auto open_files = [] {
    const std::filesystem::directory_iterator files("/proc/self/fd");
    return std::distance(begin(files), end(files));
  };
  const auto files_before = open_files();
  std::vector<TcpConnection> peers;
  for (int i = 0; i < 2000; ++i) {
    peers.push_back(TcpConnection::Connect(host.network->GetLocalPort()).value());
    // One letter could be the beginning of a GET, so it can't be dismissed as garbage yet.
    peers.back().Send("G");
  }
  const base::TimeTicks begun = base::TimeTicks::Now();
  EXPECT_EQ(host.Get(server.Url()), (HttpOutcome{0, 200, "page"}));
  EXPECT_LT((base::TimeTicks::Now() - begun).InSecondsF(), 1);
  EXPECT_EQ(CurlPolicy(host.network->GetLocalPort()), kPolicy + " text/xml");
  // Without the peers' own ends, what remains is mainly what the core holds. If it had kept 200 of
  // the connections, this would be about 2200 - 2000 = 200; had it kept them all, about 2000.
  EXPECT_LT(open_files() - files_before - std::ssize(peers), 250);
  setrlimit(RLIMIT_NOFILE, &before);
}

TEST(LocalPort, MovesOnFromAPortThatOnlyRootMayHave) {
  BindAsANormalUser();
  CommandServer server([](const CommandServer::Request& request) { return request.payload; });
  NetworkHost host("denied", CommandServerAt(server.port(), 0));
  // The highest port that needs the capability which this thread has just given up.
  host.config.port = 1023;
  host.network->SetConfig(host.config);
  host.Start();
  char reply[2];
  int32_t length = sizeof(reply);
  ASSERT_EQ(host.network->SendCommandAndWait(0, 3, "ab", 2, reply, &length, -1), NetworkError::kOk);
  // The command's datagram has to come from the port that the core reports, so the server compares
  // its source port.
  EXPECT_EQ(server.WaitForRequests(1)[0].message.socket.port, host.network->GetLocalPort());
}

TEST(LocalPort, CarriesAFramedPostToItsReceiverAndTheReplyBack) {
  NetworkHost host("reply", {});
  host.config.accessControlAllowOrigin = L"*";
  host.network->SetConfig(host.config);
  host.Start();
  // The first byte of kCommandPayload, 1A, selects this receiver. It replies with the buffer that
  // it got, so the reply has to be the same 15 bytes as the frame in the request.
  host.network->AddReceiver(
      0x1A,
      [](void* inside, const zenmo_network::RecvPackage& request) {
        auto& poster = static_cast<zenmo_network::detail::NetworkImpl*>(inside)->poster();
        EXPECT_TRUE(poster.Reply(request, request.buffer));
      },
      host.network->GetNetworkImpl().get());

  auto peer = TcpConnection::Connect(host.network->GetLocalPort());
  peer->Send(kFramedPost);
  EXPECT_EQ(peer->ReadToEnd(),
            "HTTP/1.1 200 OK\r\nContent-Length: 15\r\nConnection: Keep-Alive\r\n"
            "Access-Control-Allow-Origin: *\r\n\r\n" +
                kScrambledFrame);
}

// A peer's bytes must not be taken for the answer to a command of the host, even where the key of
// its connection equals a pending serial. The peer sends what a command server would answer, then
// two framed posts.
TEST(LocalPort, EndsNoCommandWithWhatAPeerSends) {
  CommandServer silent;
  HttpHost host(CommandServerAt(silent.port(), 0));
  // Serials as small as the keys of the first connections.
  std::vector<HttpCompleted> pending(10);
  for (size_t i = 0; i < pending.size(); ++i) {
    host.network->SendCommand(0, 3, i + 1, "ab", 2, -1, pending[i].command_callback());
  }
  auto peer = TcpConnection::Connect(host.network->GetLocalPort());
  peer->Send(HttpAnswer(200, kCheckedFrame, "Connection: keep-alive\r\n") + kFramedPost +
             kFramedPost);
  peer->ReadToEnd();
  // Shows that the core still serves its port after all that.
  EXPECT_NE(CurlPolicy(host.network->GetLocalPort()), "failed");
  for (size_t i = 0; i < pending.size(); ++i) {
    // A command that the peer had ended would have the result 0 by now; one that is still pending
    // ends here with an error.
    host.network->CancelCommand(i + 1);
    EXPECT_NE(pending[i].Wait().result, 0);
  }
}

// The port to occupy follows from the process: with pid 12345 it is 28000 + 345 * 4 = 29380, and
// the highest is 31996. The steps of four leave free ports above it to move on to. The listener
// lives until the end of the test, so the configured port is still taken at the restart.
TEST(LocalPort, MovesOnWithUdpWhenOnlyItsTcpPortIsTakenAndStaysAfterARestart) {
  // Away from the ports of other tests, and from those that the system hands out.
  const auto taken = zenmo_network::detail::TcpListener::Open(28000 + getpid() % 1000 * 4);
  NetworkHost host("taken", {});
  host.config.port = taken->port();
  host.network->SetConfig(host.config);
  host.Start();
  const int32_t port = host.network->GetLocalPort();
  EXPECT_GT(port, taken->port());
  EXPECT_EQ(CurlPolicy(port), kPolicy + " text/xml");

  host.network->Stop();
  host.Start();
  EXPECT_EQ(host.network->GetLocalPort(), port);
  EXPECT_EQ(CurlPolicy(port), kPolicy + " text/xml");
}

}  // namespace
}  // namespace nettrans_testing
