// One end of a TCP connection on loopback, with calls that wait.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/base/files.h"

namespace test {

struct HttpRequest {
  std::string head;  // as it came, with its empty line
  std::string method;
  std::string target;
  std::string body;    // as many bytes as Content-Length tells
  int connection = 0;  // of a ScriptedServer, counted from 1

  // The value of the first header of that name, in any case.
  std::optional<std::string> Header(std::string_view name) const;
};

// For one thread, but for Shutdown. A read that waits a minute counts as the end.
class TcpConnection {
 public:
  // Nothing when the connection is refused.
  static std::optional<TcpConnection> Connect(uint16_t port, const std::string& ip = "127.0.0.1");
  // Waits for a connection; nothing once the listener is shut down.
  static std::optional<TcpConnection> Accept(const base::ScopedFD& listener);
  // Throws when the port is taken.
  static base::ScopedFD Listen(uint16_t port, const std::string& ip = "127.0.0.1");

  // False when the other end is gone.
  bool Send(std::string_view bytes);
  // Fewer bytes only at the end.
  std::string Read(size_t count);
  // Returns when the other end has closed.
  std::string ReadToEnd() { return Read(std::string::npos); }
  // Nothing at the end. ReadHead leaves the body to Read.
  std::optional<HttpRequest> ReadHead();
  std::optional<HttpRequest> ReadRequest();

  // Ends both directions, and every wait.
  void Shutdown();
  // Makes the close a reset, which the other end reads as an error.
  void ResetOnClose();

 private:
  explicit TcpConnection(base::ScopedFD socket);
  bool Receive();

  base::ScopedFD socket_;
  std::string received_;
};

}  // namespace test
