// An HTTP server that does what a test says, for the answers that no real one gives.
//
//   ScriptedServer cut("HTTP/1.1 200 OK\r\nContent-Length: 10\r\n\r\nhalf");
//   ScriptedServer silent([](const HttpRequest&, TcpConnection& client) {
//     client.ReadToEnd();
//     return ScriptedServer::kClose;
//   });
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <set>
#include <thread>
#include <vector>

#include "tests/support/servers/reserved_port.h"
#include "tests/support/servers/tcp_connection.h"

namespace test {

// A whole answer with its Content-Length. Each of the headers ends in "\r\n".
std::string HttpAnswer(int status, std::string_view body, std::string_view headers = "");

// From any thread. Waits throw after a minute. The destructor shuts all connections
// down and waits for their scripts.
class ScriptedServer {
 public:
  enum Then { kClose, kKeepOpen };
  // Runs for each request, on a thread of its connection.
  using Script = std::function<Then(const HttpRequest& request, TcpConnection& client)>;

  explicit ScriptedServer(Script script, const std::string& ip = "127.0.0.1");
  // Sends these bytes for every request, and closes.
  explicit ScriptedServer(const std::string& answer, const std::string& ip = "127.0.0.1");
  ~ScriptedServer();

  // A script that never answers.
  static Then StaySilent(const HttpRequest& request, TcpConnection& client);

  uint16_t port() const { return port_.number(); }
  std::string Url(const std::string& path = "/") const;

  // All that have arrived once there are so many. One counts before its script runs.
  std::vector<HttpRequest> WaitForRequests(size_t count);
  // Until so many connections have ended.
  void WaitForEnds(int count);
  // How many were accepted so far.
  int connections();

 private:
  void Accept();
  void Serve(TcpConnection client, int number);

  const Script script_;
  const std::string ip_;
  const ReservedPort port_;
  const base::ScopedFD listener_;

  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<HttpRequest> requests_;
  std::set<TcpConnection*> open_;
  std::vector<std::thread> serving_;
  int ended_ = 0;
  bool stopping_ = false;

  std::thread accepting_{[this] { Accept(); }};
};

}  // namespace test
