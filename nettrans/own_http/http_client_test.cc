/*
 * Runs the client against scripted local servers and raw peer sockets, and checks which packages
 * it hands out, what goes over the wire and when connections end. The client's thread puts
 * packages in a queue under a lock, and Next takes them out on the test's thread. TearDown wants
 * that queue empty, so a test must take whatever package it causes. SetUp starts the client with
 * limits of five minutes, and tests of a limit start it again with a short one.
 */
#include "nettrans/own_http/http_client.h"

#include <gmock/gmock.h>
#include <poll.h>
#include <sys/socket.h>

#include <deque>
#include <filesystem>

#include "nettrans/common/send_type.h"
#include "nettrans/testing/recording_receiver.h"
#include "nettrans/testing/text_bytes.h"
#include "platform/base/encodings.h"
#include "tests/support/media.h"
#include "tests/support/servers/scripted_server.h"
#include "tests/support/virtual_network.h"

namespace zenmo_network::detail {
namespace {

using namespace nettrans_testing;
using test::HttpAnswer;
using test::HttpRequest;
using test::ScriptedServer;
using test::TcpConnection;
using testing::ElementsAre;

// The echo shows a test what was sent, and the open connection leaves it one to use again.
ScriptedServer::Then EchoAndKeepOpen(const HttpRequest& request, TcpConnection& client) {
  client.Send(HttpAnswer(200, request.body, "Connection: Keep-Alive\r\n"));
  return ScriptedServer::kKeepOpen;
}

class HttpClientTest : public testing::Test {
 protected:
  void SetUp() override { Start(base::TimeDelta::FromMinutes(5)); }
  void Start(base::TimeDelta idle_limit,
             base::TimeDelta request_limit = base::TimeDelta::FromMinutes(5)) {
    // Tests don't count on fixed ports: they ask the client which ones it has bound.
    ASSERT_TRUE(
        client_.Start({0, 0, "<ask/>", "<policy/>", {idle_limit, idle_limit, request_limit}}));
  }

  // The ticket is shared with the client, so a test can set or read its flags while the request is
  // on its way.
  std::shared_ptr<HttpTicket> Post(uint16_t port, OutgoingRequest request = {}) {
    request.destination = {zenmo::StringToSockAddr("127.0.0.1"), port};
    request.caller.serial = ++serial_;
    EXPECT_TRUE(client_.Post(request));
    return request.caller.ticket;
  }
  RecvPackage Next() {
    std::unique_lock hold(mutex_);
    // A package that never comes fails the test after a minute instead of hanging it.
    if (!arrived_.wait_for(hold, std::chrono::minutes(1), [&] { return !messages_.empty(); })) {
      throw std::runtime_error("no message came");
    }
    RecvPackage message = std::move(messages_.front());
    messages_.pop_front();
    return message;
  }
  void TearDown() override {
    // Stop comes first: afterwards no callback adds to the queue, so its size is final and can be
    // read without the lock.
    client_.Stop();
    EXPECT_EQ(messages_.size(), 0u) << "more than one package for a request";
  }

  uint64_t serial_ = 1000;
  std::mutex mutex_;
  std::condition_variable arrived_;
  std::deque<RecvPackage> messages_;
  // Declared last and so destroyed first: its thread may use the mutex and the queue until it has
  // stopped.
  HttpClient client_{[this](RecvPackage message) {
    std::lock_guard hold(mutex_);
    messages_.push_back(std::move(message));
    arrived_.notify_all();
  }};
};

// A package's session is the key of its connection. The key alone isn't enough for reuse:
// CanBeReusedFor also compares the server's address, so the request to the other server gets a new
// connection and the first one stays usable.
TEST_F(HttpClientTest, UsesAConnectionAgainOnlyForItsOwnServer) {
  ScriptedServer one(EchoAndKeepOpen);
  ScriptedServer other(EchoAndKeepOpen);
  Post(one.port(), {.send_type = kKeepAlive});
  const uint64_t key = Next().sessionID;

  Post(other.port(), {.reuse_key = key});
  EXPECT_NE(Next().sessionID, key);
  Post(one.port(), {.reuse_key = key, .parameters = {{"a", "1"}}});
  const RecvPackage again = Next();
  EXPECT_EQ(again.sessionID, key);
  EXPECT_EQ(again.serial, serial_);
  EXPECT_EQ(TextOf(again.buffer), "a=1");
  EXPECT_EQ(one.connections(), 1);
}

TEST_F(HttpClientTest, TellsOnceOfEachRequestThatIsLost) {
  const auto calls_for = [&](uint16_t port) {
    const auto receiver = zenmo::Make<RecordingReceiver>();
    Post(port, {.caller = {.receiver = receiver}});
    const RecvPackage notice = Next();
    EXPECT_FALSE(notice.validPackage);
    EXPECT_EQ(notice.serial, serial_);
    EXPECT_EQ(notice.protocolVer, kPlainBody);
    return receiver->calls;
  };
  EXPECT_THAT(calls_for(test::ReservedPort().number()), ElementsAre("connect failed"));
  EXPECT_THAT(calls_for(ScriptedServer("").port()), ElementsAre());
  // A server that sends a request gets as far as the header report, which is the one call.
  // DeliverMessage then makes the package invalid, as it is out of turn.
  EXPECT_THAT(calls_for(ScriptedServer("GET / HTTP/1.1\r\n\r\n").port()), testing::SizeIs(1));
  ScriptedServer resets([](const HttpRequest&, TcpConnection& client) {
    client.Send("HTTP/1.1 200 OK\r\n\r\n");
    client.ResetOnClose();
    return ScriptedServer::kClose;
  });
  // Without a length the body lasts until the connection ends, hence -1. The reset is reported
  // first by the connection, then by the stream that it breaks off.
  EXPECT_THAT(calls_for(resets.port()),
              ElementsAre("status 200, length -1", "receive error", "broken"));

  // No head has come, so there is no stream to break and the timeout is the only call.
  Start(base::TimeDelta::FromMilliseconds(200));
  EXPECT_THAT(calls_for(ScriptedServer(ScriptedServer::StaySilent).port()), ElementsAre("timeout"));
}

// Its end has left the program long before it has left the machine.
TEST_F(HttpClientTest, WaitsWhileASlowLineSends) {
  SKIP_WITHOUT_NAMESPACES();
  const test::VirtualHost host;
  host.SlowLoopbackDown();
  const auto visit = host.Enter();
  ScriptedServer server(HttpAnswer(200, "page"));
  Start(base::TimeDelta::FromMilliseconds(1000));
  // The limit is on silence, one second of it. The valid answer shows that the slow upload wasn't
  // taken for that.
  Post(server.port(), {.send_type = kUrlRequest, .body = std::vector<uint8_t>(2'000'000)});
  EXPECT_TRUE(Next().validPackage);
}

// Nothing wakes the client when the flag is set: its periodic check finds it and closes the
// connection. TearDown sees that no package came of it.
TEST_F(HttpClientTest, ClosesAnAbandonedRequestWithoutANotice) {
  ScriptedServer server(ScriptedServer::StaySilent);
  const std::shared_ptr<HttpTicket> ticket = Post(server.port());
  server.WaitForRequests(1);
  ticket->abandoned = true;
  server.WaitForEnds(1);
}

TEST_F(HttpClientTest, CountsTheSocketsThatAreStillConnecting) {
  // A listener whose queue is full lets callers wait.
  const test::ReservedPort port;
  const base::ScopedFD listener = TcpConnection::Listen(port.number());
  listen(listener.get(), 0);
  const auto first = TcpConnection::Connect(port.number());
  pollfd queued{listener.get(), POLLIN, 0};
  // The first caller must be in the queue before the request is posted, or the request could take
  // its place and connect.
  ASSERT_EQ(poll(&queued, 1, 60'000), 1);

  Post(port.number());
  client_.WaitForCallbacks();
  EXPECT_EQ(client_.connecting_count(), 1);
  // Stop gives no notice of the request under way, so nothing is left in the queue for TearDown.
  client_.Stop();
  EXPECT_EQ(client_.connecting_count(), 0);
}

// Nobody reads, so the socket's buffers fill up and no more sends succeed. Only the periodic check
// still calls ReportProgress, and the false that it gets there ends the upload, long before the
// idle limit of five minutes.
TEST_F(HttpClientTest, AsksTheProgressCallbackWhileAnUploadIsStuck) {
  const test::ReservedPort port;
  const base::ScopedFD never_reads = TcpConnection::Listen(port.number());
  const std::string path = test::WriteFile("large", "");
  // Growing the file by its size alone gives 1 GiB without writing that much.
  std::filesystem::resize_file(path, 1 << 30);
  int32_t reached = 0;
  const auto while_it_moves = [](void* reached, const wchar_t*, int32_t position) {
    // Goes on while the position changes or is still 0: positions 0, 7, 7 give true, true, false.
    return std::exchange(*static_cast<int32_t*>(reached), position) != position || position == 0;
  };
  const auto ticket = Post(port.number(), {.upload = HttpUpload{.path = base::UTF8ToWide(path),
                                                                .progress = while_it_moves,
                                                                .userData = &reached}});
  EXPECT_FALSE(Next().validPackage);
  EXPECT_TRUE(ticket->upload_failed);
}

TEST_F(HttpClientTest, FailsAnUploadWhoseFileShrinks) {
  ScriptedServer server(EchoAndKeepOpen);
  // Returns true, so it isn't the callback's answer that ends the upload. At 100,000 bytes the
  // file needs several blocks of 32,768, and the later ones are gone by the time they are read.
  const auto shrink = [](void*, const wchar_t* path, int32_t) {
    std::filesystem::resize_file(base::WideToUTF8(path), 0);
    return true;
  };
  const std::string path = test::WriteFile("shrinks", std::string(100'000, 'a'));
  const auto ticket = Post(
      server.port(), {.upload = HttpUpload{.path = base::UTF8ToWide(path), .progress = shrink}});
  EXPECT_FALSE(Next().validPackage);
  EXPECT_TRUE(ticket->upload_failed);
}

TEST_F(HttpClientTest, AnswersAPeerAndThenCloses) {
  auto peer = TcpConnection::Connect(client_.main_port());
  peer->Send("GET /a HTTP/1.0\r\n\r\n");
  RecvPackage request = Next();
  EXPECT_EQ(request.uri, "/a");
  EXPECT_FALSE(client_.SendResponse(request, {}, {})) << "it came without a frame";

  // The frame kind decides whether an answer can be sent, so the test sets one that the request
  // didn't have.
  request.protocolVer = kCheckedBody;
  // Response-Code and response-text go into the status line, in whatever case they are written,
  // and the expires number comes out as an HTTP date.
  const HttpPairs headers = {{"A", "b"},
                             {"Response-Code", "404"},
                             {"response-text", "No"},
                             {"expires", "124285853770000000"}};
  EXPECT_TRUE(client_.SendResponse(request, headers, BytesOf("body")));
  EXPECT_EQ(peer->ReadToEnd(),
            "HTTP/1.0 404 No\r\nContent-Length: 4\r\nConnection: Keep-Alive\r\n"
            "Expires: Sun, 06 Nov 1994 08:49:37 GMT\r\nA: b\r\n\r\nbody");
  // No connection has this key, and so the answer is refused although the frame kind is now right.
  ++request.sessionID;
  EXPECT_FALSE(client_.SendResponse(request, {}, {}));
}

TEST_F(HttpClientTest, ClosesOnAPeerThatAsksTooMuchOrStaysSilent) {
  auto greedy = TcpConnection::Connect(client_.main_port());
  // One byte more than the 1,048,576 allowed to a peer. The head is enough to refuse it, so no
  // body is needed.
  greedy->Send("POST / HTTP/1.1\r\nContent-Length: 1048577\r\n\r\n");
  EXPECT_FALSE(Next().validPackage);
  EXPECT_EQ(greedy->ReadToEnd(), "");

  auto hasty = TcpConnection::Connect(client_.main_port());
  // The second request comes while the first is still owed an answer, which makes it invalid and
  // closes the connection. The third is then never parsed, so two packages are all.
  hasty->Send("GET /1 HTTP/1.1\r\n\r\nGET /2 HTTP/1.1\r\n\r\nGET /3 HTTP/1.1\r\n\r\n");
  EXPECT_TRUE(Next().validPackage);
  EXPECT_FALSE(Next().validPackage);

  Start(base::TimeDelta::FromMilliseconds(200));
  auto silent = TcpConnection::Connect(client_.main_port());
  const base::TimeTicks begun = base::TimeTicks::Now();
  silent->ReadToEnd();
  // A wide margin over 200 ms for slow machines, yet far below the five minutes of the other
  // tests.
  EXPECT_LT((base::TimeTicks::Now() - begun).InSeconds(), 30);
}

TEST_F(HttpClientTest, ClosesOnAPeerThatNeverEndsItsRequest) {
  Start(base::TimeDelta::FromMinutes(5), base::TimeDelta::FromMilliseconds(200));
  // The bytes that keep coming hold off the idle limit, so only the request limit can end these.
  // The first peer never completes a head and leaves no package. The second is delivered, then
  // waits in vain for its answer while the clock of the same exchange runs on.
  for (const char* request : {"G", "GET /nobody-answers HTTP/1.1\r\n\r\n"}) {
    auto peer = TcpConnection::Connect(client_.main_port());
    peer->Send(request);
    while (peer->Send("x")) std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  EXPECT_EQ(Next().uri, "/nobody-answers");
}

TEST_F(HttpClientTest, KeepsOnly16MegabytesOfWhatPeersHaveBegunToSend) {
  std::vector<TcpConnection> peers;
  const std::string most(1'000'000, 'x');
  for (int i = 0; i < 40; ++i) {
    peers.push_back(TcpConnection::Connect(client_.main_port()).value());
    // One byte is missing, so these requests stay unfinished and their bytes stay in memory: 40 MB
    // in all, of which 16 MB can hold about 16. The oldest 20 must therefore be gone, and the
    // newest must still be there to be completed.
    peers.back().Send("POST / HTTP/1.1\r\nContent-Length: 1000001\r\n\r\n" + most);
  }
  for (int i = 0; i < 20; ++i) EXPECT_EQ(peers[i].ReadToEnd(), "");
  peers.back().Send("x");
  EXPECT_TRUE(Next().validPackage);
  // Peers that hang up in the middle of a request would cause invalid packages. Stopping before
  // they are destroyed closes their connections without any.
  client_.Stop();
}

TEST_F(HttpClientTest, AnswersThePolicyRequestOnBothPorts) {
  for (uint16_t port : {client_.main_port(), client_.policy_port()}) {
    auto peer = TcpConnection::Connect(port);
    peer->Send("<ask/>");
    // The zero byte ends the request and comes on its own here, as the text may arrive in pieces.
    // The answer is 9 characters and a zero byte, which makes the 10 that are read.
    peer->Send(std::string(1, '\0'));
    EXPECT_EQ(peer->Read(10), std::string("<policy/>") + '\0');
  }
}

}  // namespace
}  // namespace zenmo_network::detail
