// The client for "ftp": logs in, and retrieves one file in binary mode.
#pragma once

#include "playcore/sources/protocols/ftp/ftp_reply.h"
#include "playcore/sources/protocols/protocol_stream.h"

namespace playcore {

// The data connection is passive or, where that fails, active. Either way its other end is
// the machine that the control connection leads to. No proxy is used.
class FtpStream : public ProtocolStream {
 public:
  using ProtocolStream::ProtocolStream;
  ~FtpStream() override;

  bool Start() override;
  int Read(void* buffer, int size) override;

 private:
  FtpReply Command(const std::string& line);
  bool LogIn(const std::string& user, const std::string& password);
  bool ConnectPassively();
  // Invalid unless the server has taken note of the port.
  base::ScopedFD ListenForData();
  bool AcceptData(const base::ScopedFD& listener);

  Connection control_{stop_};
  Connection data_{stop_};
};

}  // namespace playcore
