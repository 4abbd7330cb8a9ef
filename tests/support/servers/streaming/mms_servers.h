// MMS over TCP and over HTTP on 127.0.0.1. They serve any name.
#pragma once

#include "tests/support/servers/scripted_server.h"
#include "tests/support/servers/streaming/songs.h"
#include "tests/support/servers/streaming/wire.h"

namespace test {

// Serves one client at a time, and pings it before each reply and between packets. It notes
// every command; of a client of another protocol the first four bytes, and hangs up.
class MmsTcpServer {
 public:
  explicit MmsTcpServer(AsfSong song, Delivery delivery = {});
  ~MmsTcpServer();

  uint16_t port() const { return port_.number(); }

  Wire wire;

 private:
  void Serve(TcpConnection& client);
  // What is sent for a command.
  std::string Answer(int command) const;

  const AsfSong song_;
  const ReservedPort port_;
  const base::ScopedFD listener_ = TcpConnection::Listen(port());
  std::thread thread_;
};

// "$H", "$D" and "$M".
std::string MmsHttpFrame(char type, const std::string& payload);
std::string MmsHttpResponse(const std::string& content_type = "application/x-mms-framed");

// Sends headers in two frames, and metadata and an HTTP response between packets.
class MmsHttpServer {
 public:
  explicit MmsHttpServer(std::vector<AsfSong> playlist, Delivery delivery = {});

  uint16_t port() const { return server_.port(); }

  Wire wire;

 private:
  ScriptedServer::Then Serve(const HttpRequest& request, TcpConnection& client);

  const std::vector<AsfSong> playlist_;
  ScriptedServer server_;
};

}  // namespace test
