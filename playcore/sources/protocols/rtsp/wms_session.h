// The session with a Windows Media server: each RTP packet holds one ASF packet.
#pragma once

#include "playcore/sources/protocols/packets/asf_header.h"
#include "playcore/sources/protocols/rtsp/rtsp_session.h"
#include "playcore/sources/protocols/rtsp/sdp.h"

namespace playcore {

// Makes an ASF file of each entry of the server's playlist, one behind the other.
class WmsSession : public RtspSession {
 public:
  using RtspSession::RtspSession;

  bool Start() override;
  bool ReceivePacket() override;

 private:
  // From SETUP to PLAY. The entry's header is in the buffer then.
  bool PlayEntry(const Sdp& sdp);
  // Of the chosen one, if there are any streams. The fallback serves when the SDP lacks it.
  bool SetUp(const Sdp& sdp, const std::vector<AsfStream>& streams, const char* fallback_control);
  bool AddPacket(std::string_view rtp);
  bool AwaitNextEntry();

  size_t packet_size_ = 0;
  int64_t packet_count_ = 0;
};

}  // namespace playcore
