#include "playcore/sources/protocols/rtsp/rtsp_stream.h"

#include "playcore/sources/protocols/rtsp/real/real_session.h"
#include "playcore/sources/protocols/rtsp/wms_session.h"

namespace playcore {

RtspStream::~RtspStream() {
  if (session_) channel_.Tell("TEARDOWN");
}

bool RtspStream::Start() {
  const std::string kind = options_.protocol == Protocol::kMms ? "WMServer" : AskForServerKind();
  const auto names = [&](const char* name) { return kind.find(name) != kind.npos; };
  std::unique_ptr<RtspSession> session;
  if (names("Real") || names("Helix")) {
    session = std::make_unique<RealSession>(&channel_, &buffer_);
  } else if (!names("WMServer")) {
    return false;
  } else if (channel_.Connect(options_)) {  // anew: so far it has taken us for another player
    session = std::make_unique<WmsSession>(&channel_, &buffer_);
  }
  if (!session || !session->Start()) return false;
  size_ = session->size();
  session_ = std::move(session);
  return true;
}

std::string RtspStream::AskForServerKind() {
  const std::vector<std::string> lines = {
      kRealUserAgent,
      kRealGuid,
      kRealClientId,
      "Pragma: initiate-session",
      "RegionData: 0",
      "ClientChallenge: 9e26d33f2984236010ef6253fb1887f7",
      "CompanyID: KnKV4M4I/B2FjJ1TToLycw==",
      "PlayerStarttime: [19/03/2007:21:42:56 00:00]",
  };
  if (!channel_.Connect(options_) || !channel_.Ask("OPTIONS", channel_.server_url(), lines)) {
    return "";
  }
  return channel_.server().value_or(channel_.challenge() ? "Real" : "Unknown Server");
}

int RtspStream::Read(void* buffer, int size) {
  return buffer_.Read(buffer, size, *this, channel_.connection(),
                      [this] { return ReceivePacket(); });
}

bool RtspStream::ReceivePacket() {
  if (!session_->ReceivePacket()) return false;
  is_finished_ = session_->is_finished();
  size_ = session_->size();
  return true;
}

}  // namespace playcore
