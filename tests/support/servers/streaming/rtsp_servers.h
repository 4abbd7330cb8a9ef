// A Windows Media and a Real server for RTSP on 127.0.0.1. They serve any name, and note every
// request and every answer of the client. Between packets they send a request of their own
// and a frame on channel 1.
#pragma once

#include "tests/support/servers/scripted_server.h"
#include "tests/support/servers/streaming/songs.h"
#include "tests/support/servers/streaming/wire.h"

namespace test {

// Ends each entry with its end message, and announces the next. It waits for the keep-alive
// of each 200th packet, and answers it.
class WmsRtspServer {
 public:
  explicit WmsRtspServer(std::vector<AsfSong> playlist, Delivery delivery = {},
                         std::string control = "sound");

  uint16_t port() const { return server_.port(); }

  Wire wire;

 private:
  ScriptedServer::Then Serve(const HttpRequest& request, TcpConnection& client);
  bool Play(TcpConnection& client);
  std::string Describe(const AsfSong& song) const;

  const std::vector<AsfSong> playlist_;
  const std::string control_;
  std::atomic<size_t> entry_{0};
  std::atomic<int> packets_sent_{0};
  ScriptedServer server_;
};

// Its challenge is 0123456789abcdef0123456789abcdef.
class RealRtspServer {
 public:
  explicit RealRtspServer(RealSong song, Delivery delivery = {});

  uint16_t port() const { return server_.port(); }

  Wire wire;

 private:
  ScriptedServer::Then Serve(const HttpRequest& request, TcpConnection& client);
  std::string Frames() const;

  const RealSong song_;
  ScriptedServer server_;
};

}  // namespace test
