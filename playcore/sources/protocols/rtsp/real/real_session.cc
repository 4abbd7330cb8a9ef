#include "playcore/sources/protocols/rtsp/real/real_session.h"

#include "platform/base/fields.h"
#include "playcore/sources/protocols/rtsp/real/real_challenge.h"
#include "playcore/sources/protocols/rtsp/real/rm_headers.h"

namespace playcore {
namespace {

constexpr int kBandwidth = 10'485'800;
constexpr char kTransport[] = "Transport: x-pn-tng/tcp;mode=play,rtp/avp/tcp;unicast;mode=play";

// RDT
constexpr uint8_t kDataFlags = 0x40;
constexpr uint8_t kSecondStreamFlag = 0x02;
constexpr uint8_t kStreamEndType = 6;
constexpr size_t kControlPacketSize = 9;

// RealMedia
constexpr size_t kPacketHeaderSize = 12;
constexpr uint8_t kKeyPacketFlag = 2;

}  // namespace

bool RealSession::Start() {
  const auto reply = channel_->Ask(
      "DESCRIBE", channel_->url(),
      {"Accept: application/sdp", kRealUserAgent, "Require: com.real.retain-entity-for-setup",
       "Bandwidth: " + std::to_string(kBandwidth), "Language: en-US", "RegionData: 0",
       kRealClientId, kRealGuid, "SupportsMaximumASMBandwidth: 1"});
  if (!reply || !reply->IsSuccess() || reply->body.empty()) return false;
  const auto description = RealDescription::From(Sdp::Parse(reply->body), kBandwidth);
  const auto headers = description ? BuildRmHeaders(*description) : std::nullopt;
  if (!headers || !SetUp(*description, reply->head.FindHeader("ETag").value_or("")) ||
      !Play(*description)) {
    return false;
  }
  buffer_->Add(headers->bytes);
  size_ = headers->data_size;
  return true;
}

bool RealSession::SetUp(const RealDescription& description, const std::string& entity_tag) {
  const auto [response, checksum] = BuildRealChallengeResponse(channel_->challenge().value_or(""));
  const std::string if_match = "If-Match: " + entity_tag;
  if (!channel_->Ask("SETUP", channel_->url() + "/streamid=0",
                     {"RealChallenge2: " + response + ", sd=" + checksum, if_match,
                      "RDTFeatureLevel: 2", kTransport})) {
    return false;
  }
  return description.streams.size() <= 1 ||
         channel_->Ask("SETUP", channel_->url() + "/streamid=1", {kTransport, if_match});
}

bool RealSession::Play(const RealDescription& description) {
  if (!channel_->Ask("SET_PARAMETER", channel_->url(), {description.SubscribeLine()})) return false;
  const auto reply = channel_->Ask("PLAY", channel_->url(), {kWholeRange, kNormalSpeed});
  return reply && reply->IsSuccess();
}

bool RealSession::ReceivePacket() {
  while (const std::optional<RtspMessage> message = channel_->Next()) {
    if (message->kind == RtspMessage::kMedia) return AddPacket(message->body);
    channel_->Answer(*message);
  }
  return false;
}

bool RealSession::AddPacket(std::string_view rdt) {
  base::BigEndianReader fields(rdt);
  base::BigEndianReader control(rdt);
  if ((control.Number<uint8_t>() & ~kSecondStreamFlag) != kDataFlags) {
    is_finished_ = control.Skip(1).Number<uint8_t>() == kStreamEndType;
    if (is_finished_) return true;
    fields.Skip(kControlPacketSize);
  }
  const int stream = fields.Number<uint8_t>() & kSecondStreamFlag ? 1 : 0;
  const bool may_be_key = (fields.Skip(2).Number<uint8_t>() & 1) == 0;
  const auto time_stamp = fields.Number<uint32_t>();
  if (!fields.Skip(2).ok()) return false;

  const bool is_key = may_be_key && last_key_packet_ != std::pair(time_stamp, stream);
  if (is_key) last_key_packet_ = {time_stamp, stream};
  base::BigEndianWriter packet;
  packet.U16(0).U16(kPacketHeaderSize + fields.rest().size()).U16(stream).U32(time_stamp);
  packet.U8(0).U8(is_key ? kKeyPacketFlag : 0).Bytes(fields.rest());
  if (!packet.ok()) return false;
  buffer_->Add(packet.bytes());
  return true;
}

}  // namespace playcore
