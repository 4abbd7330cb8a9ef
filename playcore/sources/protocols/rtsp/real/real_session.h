// The session with a Real server: its RDT packets become those of a RealMedia file.
#pragma once

#include <optional>
#include <utility>

#include "playcore/sources/protocols/rtsp/real/real_description.h"
#include "playcore/sources/protocols/rtsp/rtsp_session.h"

namespace playcore {

// The player that such a server expects.
inline constexpr char kRealUserAgent[] =
    "User-Agent: RealMedia Player Version 10.0.0.0 (linux-2.6-libc6-gcc4.1-i586)";
inline constexpr char kRealClientId[] = "ClientID: Linux_2.6_10.0.0.0_play32_RN01_EN_586";
inline constexpr char kRealGuid[] = "GUID: 00000000-0000-0000-0000-000000000000";

// It goes on from the OPTIONS request, whose reply has brought the challenge.
class RealSession : public RtspSession {
 public:
  using RtspSession::RtspSession;

  bool Start() override;
  bool ReceivePacket() override;
  // The estimate leaves out the packets' headers, so half a song may reach it.
  bool LacksData(int64_t) const override { return size_ > 0; }

 private:
  // The first two streams.
  bool SetUp(const RealDescription& description, const std::string& entity_tag);
  bool Play(const RealDescription& description);
  bool AddPacket(std::string_view rdt);

  std::optional<std::pair<uint32_t, int>> last_key_packet_;  // its time stamp and stream
};

}  // namespace playcore
