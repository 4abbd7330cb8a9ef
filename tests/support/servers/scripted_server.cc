/*
 * Accepts connections on one thread and serves each on its own thread, where requests go through
 * the script until it or the client ends the connection. The mutex guards everything that these
 * threads share, but is released while one reads or runs the script, so a slow client holds up no
 * other. Each arrival and each end wakes the waits, which share one condition variable.
 */
#include "tests/support/servers/scripted_server.h"

#include <sys/socket.h>

#include <stdexcept>

namespace test {
namespace {

constexpr std::chrono::minutes kPatience(1);

}  // namespace

// HttpAnswer(200, "text") gives the status line, "Content-Length: 4", an empty line and "text".
std::string HttpAnswer(int status, std::string_view body, std::string_view headers) {
  std::string answer = "HTTP/1.1 " + std::to_string(status) + " Scripted\r\n";
  answer += "Content-Length: " + std::to_string(body.size()) + "\r\n";
  return answer.append(headers).append("\r\n").append(body);
}

ScriptedServer::ScriptedServer(Script script, const std::string& ip)
    : script_(std::move(script)), ip_(ip), listener_(TcpConnection::Listen(port(), ip)) {}

ScriptedServer::ScriptedServer(const std::string& answer, const std::string& ip)
    : ScriptedServer(
          [answer](const HttpRequest&, TcpConnection& client) {
            client.Send(answer);
            return kClose;
          },
          ip) {}

ScriptedServer::~ScriptedServer() {
  // Wakes the accepting thread, whose loop then ends. It is joined first, so that serving_ no
  // longer grows when it is walked below.
  shutdown(listener_.get(), SHUT_RDWR);
  accepting_.join();
  {
    std::lock_guard hold(mutex_);
    // For a connection that isn't in open_ at this moment: its thread sees the flag before it
    // reads another request.
    stopping_ = true;
    for (TcpConnection* client : open_) client->Shutdown();
  }
  // Without the mutex, which the threads need in order to finish.
  for (std::thread& thread : serving_) thread.join();
}

ScriptedServer::Then ScriptedServer::StaySilent(const HttpRequest&, TcpConnection& client) {
  client.ReadToEnd();
  return kClose;
}

std::string ScriptedServer::Url(const std::string& path) const {
  return "http://" + ip_ + ":" + std::to_string(port()) + path;
}

std::vector<HttpRequest> ScriptedServer::WaitForRequests(size_t count) {
  std::unique_lock hold(mutex_);
  if (!changed_.wait_for(hold, kPatience, [&] { return requests_.size() >= count; })) {
    throw std::runtime_error("only " + std::to_string(requests_.size()) + " requests arrived");
  }
  return requests_;
}

void ScriptedServer::WaitForEnds(int count) {
  std::unique_lock hold(mutex_);
  if (!changed_.wait_for(hold, kPatience, [&] { return ended_ >= count; })) {
    throw std::runtime_error("only " + std::to_string(ended_) + " connections ended");
  }
}

int ScriptedServer::connections() {
  std::lock_guard hold(mutex_);
  return static_cast<int>(serving_.size());
}

void ScriptedServer::Accept() {
  while (std::optional<TcpConnection> client = TcpConnection::Accept(listener_)) {
    std::lock_guard hold(mutex_);
    const int number = static_cast<int>(serving_.size()) + 1;
    serving_.emplace_back(&ScriptedServer::Serve, this, std::move(*client), number);
  }
}

void ScriptedServer::Serve(TcpConnection client, int number) {
  std::unique_lock hold(mutex_);
  open_.insert(&client);
  for (Then then = kKeepOpen; then == kKeepOpen && !stopping_;) {
    hold.unlock();
    std::optional<HttpRequest> request = client.ReadRequest();
    hold.lock();
    if (!request) break;
    request->connection = number;
    requests_.push_back(*request);
    changed_.notify_all();
    hold.unlock();
    then = script_(*request, client);
    hold.lock();
  }
  // Under the mutex and while the client still exists, so the destructor can't call Shutdown
  // through a dangling pointer.
  open_.erase(&client);
  ++ended_;
  changed_.notify_all();
}

}  // namespace test
