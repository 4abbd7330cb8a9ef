#include "nettrans/http/http_executor.h"

#include <gtest/gtest.h>

#include <future>

#include "platform/base/thread.h"
#include "tests/support/servers/scripted_server.h"
#include "tests/support/virtual_network.h"

namespace nettrans_http {
namespace {

constexpr size_t kBodySize = 20 << 20;

// What an upload with a time limit ends with.
int Upload(uint16_t port, size_t size = kBodySize, int32_t timeout_ms = 300) {
  AckHttpAttempt attempt{.url = GURL("http://127.0.0.1:" + std::to_string(port)),
                         .post_body = std::make_shared<std::string>(size, 'x'),
                         .timeout = base::TimeDelta::FromMilliseconds(timeout_ms)};
  std::promise<int> result;
  attempt.completion = [&result](const AckHttpResponse& response, const auto&) {
    result.set_value(response.result);
  };
  std::unique_ptr<net::URLRequestContext> context;
  std::unique_ptr<UrlRequestRunner> runner;
  base::Thread thread("requests");
  thread.StartWithOptions({base::MessageLoop::TYPE_IO});
  thread.task_runner()->PostTask(FROM_HERE, [&] {
    context = std::make_unique<net::URLRequestContext>();
    runner = std::make_unique<UrlRequestRunner>(context.get(), attempt);
    runner->Start();
  });
  const int ended = result.get_future().get();
  thread.task_runner()->PostTask(FROM_HERE, [&] {
    runner = nullptr;
    context = nullptr;
  });
  thread.Stop();
  return ended;
}

TEST(UrlRequestRunner, LetsAnUploadTakeItsTimeWhileItMoves) {
  const test::ReservedPort port;
  const base::ScopedFD listener = test::TcpConnection::Listen(port.number());
  auto result = std::async(std::launch::async, [&] { return Upload(port.number()); });
  auto server = test::TcpConnection::Accept(listener);
  server->ReadHead();
  for (size_t read = 0; read < kBodySize; read += 1 << 20) {
    server->Read(1 << 20);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }
  server->Send(test::HttpAnswer(200, ""));
  EXPECT_EQ(result.get(), net::OK);

  result = std::async(std::launch::async, [&] { return Upload(port.number()); });
  auto never_reads = test::TcpConnection::Accept(listener);
  EXPECT_EQ(result.get(), net::ERR_TIMED_OUT);
}

// The system holds what hasn't left yet.
TEST(UrlRequestRunner, WaitsForTheEndOfAnUploadThatASlowLineStillSends) {
  SKIP_WITHOUT_NAMESPACES();
  const test::VirtualHost host;
  host.SlowLoopbackDown();
  const auto visit = host.Enter();
  test::ScriptedServer server(test::HttpAnswer(200, ""));
  EXPECT_EQ(Upload(server.port(), 2'000'000, 1000), net::OK);
}

}  // namespace
}  // namespace nettrans_http
