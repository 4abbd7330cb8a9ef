// URLs, from a host through the service and the real core.
#include <gmock/gmock.h>

#include "nettrans/testing/command_server.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "tests/peerhost/requests/started_service.h"
#include "tests/support/bytes.h"
#include "tests/support/media.h"
#include "tests/support/servers/nginx.h"
#include "tests/support/servers/scripted_server.h"

namespace transfer {
namespace {

using test::HttpAnswer;
using test::HttpRequest;
using test::RandomBytes;
using test::ScriptedServer;
using test::TcpConnection;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;

// `more` is further members, each with a comma before it.
std::string For(const std::string& url, const std::string& more = "") {
  return R"({"serialID":"5","msTimeout":20000,"url":")" + url + '"' + more + "}";
}

struct Stream {
  std::string bytes;
  TestHost::Answer last_piece;
  TestHost::Answer end;
};

// Up to its end, behind which nothing more of it comes.
Stream TakeStream(TestHost* host) {
  Stream stream;
  while ((stream.end = host->Await(C::kHttpStream)).Integer("action") == 0) {
    stream.bytes += stream.end.body;
    stream.last_piece = std::move(stream.end);
  }
  EXPECT_THAT(host->Rest(), Not(Contains(HasSubstr(R"("type":79)"))));
  return stream;
}

// Sends the beginning of a body, and waits.
ScriptedServer::Then Stall(const HttpRequest& request, TcpConnection& client) {
  client.Send("HTTP/1.1 200 OK\r\nContent-Length: 1000000\r\n\r\n" + std::string(100'000, 'x'));
  return ScriptedServer::StaySilent(request, client);
}

class EachStack : public testing::TestWithParam<HttpStack> {
 protected:
  bool is_pool() const { return GetParam() == HttpStack::kPool; }

  StartedService service_{{}, GetParam()};
  TestHost& host_ = service_.host;
};
INSTANTIATE_TEST_SUITE_P(Http, EachStack,
                         testing::Values(HttpStack::kPool, HttpStack::kUrlRequests),
                         [](const auto& info) { return info.index == 0 ? "Pool" : "UrlRequests"; });

TEST_P(EachStack, BringsAFileAndReportsTheAttempt) {
  const std::string file = RandomBytes(300'000);
  ScriptedServer server(HttpAnswer(200, file));
  host_.Send(C::kCurlGet, For(server.Url(), R"(,"headers":{"X.A":"b"})"));
  const TestHost::Answer answer = host_.Await(C::kHttpReply);
  EXPECT_EQ(answer.text, R"({"responseCode":200,"result":0,"serialID":"5","type":69})");
  EXPECT_TRUE(answer.body == file);
  EXPECT_EQ(server.WaitForRequests(1)[0].Header("X.A"), "b");

  const TestHost::Answer report = host_.Await(TC::kHttpRequestReport);
  EXPECT_EQ(report.Integer("state"), 1);
  EXPECT_EQ(report.Integer("protocol"), 1);
  EXPECT_THAT(host_.Rest(), Not(Contains(HasSubstr(R"("type":128)"))));
}

TEST_P(EachStack, ReportsAMissingFile) {
  const test::Nginx nginx;
  host_.Send(C::kCurlGet, For(nginx.Url("/missing")));
  EXPECT_EQ(host_.Await(C::kHttpReply).Integer("responseCode"), 404);
  const TestHost::Answer report = host_.Await(TC::kHttpRequestReport);
  EXPECT_EQ(report.Integer("state"), 0);
  EXPECT_EQ(report.Integer("fs"), 7);
  EXPECT_EQ(report.String("para"), "(0)(404)");
}

TEST_P(EachStack, PostsFieldsAndABody) {
  ScriptedServer server([](const HttpRequest& request, TcpConnection& client) {
    client.Send(HttpAnswer(200, request.method + " " + request.target + " " + request.body));
    return ScriptedServer::kKeepOpen;
  });
  host_.Send(C::kCurlPost, For(server.Url(), R"(,"queries":{"b.c":"2","a":"1"})"));
  EXPECT_EQ(host_.Await(C::kHttpReply).body, is_pool() ? "POST / a=1&b.c=2" : "POST /?a=1&b.c=2 ");
  const std::string body = RandomBytes(100'000);
  host_.Send(C::kCurlPostData, For(server.Url()), body);
  EXPECT_TRUE(host_.Await(C::kHttpReply).body == "POST / " + body);
}

TEST_P(EachStack, StreamsALargeFile) {
#ifdef ZENMO_SANITIZED
  constexpr int kSize = 10'000'000;
#else
  constexpr int kSize = 100'000'000;
#endif
  const test::Nginx nginx;
  const std::string file = RandomBytes(kSize);
  nginx.Put("large", file);
  host_.Send(C::kHttpStreamDownload, For(nginx.Url("/large")));
  const Stream stream = TakeStream(&host_);
  EXPECT_TRUE(stream.bytes == file);
  EXPECT_EQ(stream.last_piece.Integer("content_total_length"), kSize);
  EXPECT_EQ(stream.end.text,
            R"({"action":1,"error_code":0,"serialID":"5","status_code":200,"type":79})");
}

TEST_P(EachStack, StopsAStalledStream) {
  ScriptedServer server(&Stall);
  host_.Send(C::kHttpStreamDownload, For(server.Url()));
  const std::string id = host_.Await(C::kHttpStream).String("download_task_id");
  host_.Send(CC::kStopHttpRequest, R"({"download_task_id":")" + id + R"("})");
  EXPECT_EQ(TakeStream(&host_).end.Integer("error_code"), is_pool() ? 23 : -3);
}

TEST_P(EachStack, TheServiceEndsWhenItsHostVanishesAmidRequests) {
  ScriptedServer stalling(&Stall);
  ScriptedServer answering(HttpAnswer(200, std::string(100'000, 'x')));
  const nettrans_testing::CommandServer silent;
  const std::string command = base::StringPrintf(
      R"({"serialID":"5","msTimeout":20000,"commandID":3,"host":16777343,"port":%d})",
      silent.port());
  for (int i = 0; i < 10; ++i) {
    host_.Send(C::kHttpStreamDownload, For(stalling.Url()));
    host_.Send(C::kHttpRequest, For(stalling.Url(), R"(,"blockReply":true)"));
  }
  for (int i = 0; i < 50; ++i) {
    host_.Send(C::kCurlGet, For(i % 5 == 0 ? stalling.Url() : answering.Url()));
    host_.Send(C::kHttpRequest, For(answering.Url()));
    host_.Send(C::kCommandToHost, command, "body");
    host_.Send(C::kDNSQuery, R"({"serialID":"5","domain":"localhost"})");
  }
  for (int i = 0; i < 50; ++i) host_.Await(C::kDNSReply);  // it has taken them all
  host_.Await(C::kHttpStream);
  host_.Leave();
  // Sooner than any of them would time out; a machine at rest needs milliseconds.
  EXPECT_EQ(service_.process.WaitForExitCode(base::TimeDelta::FromSeconds(15)), 0);
}

TEST(OwnClient, UploadsAFile) {
  const std::string file = RandomBytes(500'000);
  ScriptedServer server(HttpAnswer(200, "stored"));
  StartedService service;
  service.host.Send(C::kHttpRequest,
                    For(server.Url(), R"(,"uploadFileContentType":"audio/x","uploadFile":")" +
                                          test::WriteFile("歌.bin", file) + '"'));
  EXPECT_EQ(service.host.Await(C::kHttpReply).body, "stored");
  const HttpRequest request = server.WaitForRequests(1)[0];
  EXPECT_EQ(request.method, "POST");
  EXPECT_NE(request.body.find("audio/x\r\n\r\n" + file + "\r\n--"), std::string::npos);
}

TEST(OwnClient, StreamsAFileAcrossAServerThatBreaksOff) {
  const std::string file = RandomBytes(2'000'000);
  ScriptedServer breaking(HttpAnswer(200, file).substr(0, 700'000));
  const test::Nginx nginx;
  nginx.Put("file", file);
  constexpr int32_t kService = zenmo_network::detail::kDomainPriorityService;
  auto lists = nettrans_testing::OneService(kService, {});
  for (uint16_t port : {breaking.port(), nginx.port()}) {
    lists[kService].domainPlans["127.0.0.9"].push_back({{"127.0.0.1", "127.0.0.9", 0, port, 0}});
  }
  StartedService service(lists);
  service.host.Send(C::kHttpRequest, For("http://127.0.0.9/file", R"(,"blockReply":true)"));
  const Stream stream = TakeStream(&service.host);
  EXPECT_EQ(breaking.connections(), 1);
  EXPECT_TRUE(stream.bytes == file);
  EXPECT_EQ(stream.last_piece.text, R"({"action":0,"content_total_length":2000000,)"
                                    R"("download_task_id":"0","serialID":"5","type":79})");
  EXPECT_EQ(stream.end.Integer("error_code"), 0);
}

TEST(Http, ARefusedRequestIsAnswered) {
  ServiceProcess service("", "nettrans.so");
  TestHost host(service.OpenSession());
  const auto expect_refusals = [&](const std::string& url, int result) {
    for (C type : {C::kHttpRequest, C::kCurlGet, C::kCurlPost, C::kCurlPostData}) {
      SCOPED_TRACE(url + " by " + std::to_string(static_cast<int>(type)));
      host.Send(type, For(url), "body");
      EXPECT_EQ(
          host.Await(C::kHttpReply).text,
          base::StringPrintf(R"({"responseCode":0,"result":%d,"serialID":"5","type":69})", result));
    }
    host.Send(C::kHttpStreamDownload, For(url));
    EXPECT_EQ(TakeStream(&host).end.Integer("error_code"), result);
  };
  expect_refusals("http://127.0.0.1:1/", 7);
  StartCore(&host);
  expect_refusals("http:///x", 12);
}

TEST(Http, TheServiceRemembersThatUserAgentsAreRefused) {
  const test::Nginx nginx({.directives = "if ($http_user_agent) { return 403; } return 200 ok;"});
  for (int tries : {2, 1}) {
    StartedService service({}, HttpStack::kUrlRequests);
    service.host.Send(C::kCurlGet, For(nginx.Url(), R"(,"headers":{"User-Agent":"player"})"));
    EXPECT_EQ(service.host.Await(C::kHttpReply).body, "ok");
    for (int i = 1; i <= tries; ++i) {
      EXPECT_EQ(service.host.Await(TC::kHttpRequestReport).Integer("state"), i == tries);
    }
    service.host.Leave();
    EXPECT_EQ(service.process.WaitForExitCode(), 0);
  }
  EXPECT_EQ(nginx.WaitForRequests(3).size(), 3u);
}

}  // namespace
}  // namespace transfer
