// The client for "http": one GET, whose body is the stream.
#pragma once

#include "playcore/sources/protocols/http/http_message.h"
#include "playcore/sources/protocols/protocol_stream.h"

namespace playcore {

// Its steps are also those of protocols that travel over HTTP.
class HttpStream : public ProtocolStream {
 public:
  using ProtocolStream::ProtocolStream;

  bool Start() override;
  int Read(void* buffer, int size) override;

 protected:
  struct Server {
    std::string host;
    int port;
  };

  // The HTTP proxy if there is one, else the address's own.
  Server ConnectTarget() const;
  // Through the SOCKS5 proxy if there is one. When that fails, directly.
  bool Connect();
  // For a proxy the whole address, without the login.
  std::string RequestUri() const;
  std::string HostHeader() const;
  // Sends the request. Nothing unless the answer is a success; a redirect is noted.
  std::optional<HttpMessage> Exchange(const HttpMessage& request);
  // Whether the type is one that Windows Media servers give their frames, which only MmsHttpStream
  // understands. Some send them to whoever asks.
  static bool MayBeFramed(const HttpMessage& response);
  // From now on Read gives the body of this response.
  void BeginBody(const HttpMessage& response);

  Connection connection_{stop_};

 private:
  bool BeginsWithFrame(const HttpMessage& response);

  int64_t delivered_ = 0;
};

}  // namespace playcore
