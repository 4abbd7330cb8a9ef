#include "nettrans/http/http_executor.h"

#include <gtest/gtest.h>

#include <future>

#include "platform/base/thread.h"
#include "tests/support/servers/scripted_server.h"
#include "tests/support/virtual_network.h"

namespace nettrans_http {
namespace {

// What an upload with a time limit of one second ends with.
int Upload(uint16_t port, size_t size) {
  AckHttpAttempt attempt{.url = GURL("http://127.0.0.1:" + std::to_string(port)),
                         .post_body = std::make_shared<std::string>(size, 'x'),
                         .timeout = base::TimeDelta::FromSeconds(1)};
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

// Its end has left the program long before it has left the machine.
TEST(UrlRequestRunner, LetsAnUploadTakeItsTimeOnASlowLine) {
  SKIP_WITHOUT_NAMESPACES();
  const test::VirtualHost host;
  host.SlowLoopbackDown();
  const auto visit = host.Enter();
  test::ScriptedServer server(test::HttpAnswer(200, ""));
  EXPECT_EQ(Upload(server.port(), 2'000'000), net::OK);
}

TEST(UrlRequestRunner, EndsAnUploadThatStandsStill) {
  const test::ReservedPort port;
  const base::ScopedFD never_reads = test::TcpConnection::Listen(port.number());
  EXPECT_EQ(Upload(port.number(), 20 << 20), net::ERR_TIMED_OUT);
}

}  // namespace
}  // namespace nettrans_http
