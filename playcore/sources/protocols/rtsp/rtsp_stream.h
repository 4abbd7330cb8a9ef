// The client for "rtsp", and the first choice for "mms".
#pragma once

#include <memory>

#include "playcore/sources/protocols/rtsp/rtsp_session.h"

namespace playcore {

// Gives RealMedia from a Real server and ASF from a Windows Media server, both sent on the
// control connection. Other servers are refused.
class RtspStream : public ProtocolStream {
 public:
  using ProtocolStream::ProtocolStream;
  // Sends TEARDOWN if it has started.
  ~RtspStream() override;

  bool Start() override;
  int Read(void* buffer, int size) override;
  bool IsIncomplete(int64_t received) const override {
    return !is_finished_ && session_ && session_->LacksData(received);
  }

 private:
  // What the server calls itself; empty when it doesn't answer.
  std::string AskForServerKind();
  bool ReceivePacket();

  RtspChannel channel_{url_, stop_};
  PacketBuffer buffer_;
  std::unique_ptr<RtspSession> session_;  // null unless it has started
};

}  // namespace playcore
