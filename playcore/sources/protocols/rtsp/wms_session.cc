#include "playcore/sources/protocols/rtsp/wms_session.h"

#include <algorithm>
#include <bit>

#include "platform/base/fields.h"

namespace playcore {
namespace {

constexpr int kPacketsPerKeepAlive = 200;
constexpr int kSecondsForAnnounce = 2;

constexpr char kUserAgent[] =
    "User-Agent: WMPlayer/11.0.5721.5145 guid/3300AD50-2C39-46C0-AE0A-E1D79F0FD2D8";
constexpr char kSupported[] =
    "Supported: com.microsoft.wm.srvppair, com.microsoft.wm.sswitch, com.microsoft.wm.eosmsg, "
    "com.microsoft.wm.fastcache, com.microsoft.wm.packetpairssrc, com.microsoft.wm.startupprofile";
constexpr char kTransport[] =
    "Transport: RTP/AVP/TCP;unicast;interleaved=0-1;ssrc=75afe1e1;mode=PLAY";

// In the ASF payload header, each for a field of four bytes: a relative time stamp, a duration
// and a location id.
constexpr unsigned kOptionalFields = 0x20 | 0x10 | 0x08;

bool IsEndOfEntry(const RtspMessage& message) {
  const std::string& body = message.body;
  const size_t name = body.find("EOF:");
  if (message.kind != RtspMessage::kSetParameter || name == body.npos) return false;
  const size_t value = body.find_first_not_of(' ', name + 4);
  return value != body.npos && body.compare(value, 4, "true") == 0;
}

}  // namespace

bool WmsSession::Start() {
  const auto description = channel_->Ask("DESCRIBE", channel_->url(), {kUserAgent, kSupported});
  return description && description->IsSuccess() && PlayEntry(Sdp::Parse(description->body));
}

bool WmsSession::PlayEntry(const Sdp& sdp) {
  const std::string bytes =
      sdp.session.Bytes("a=pgmpu:data:application/vnd.ms.wms-hdr.asfv1;base64,");
  const std::optional<AsfHeader> header = ParseAsfHeader(bytes);
  if (!header || !SetUp(sdp, header->audio, "audio") || !SetUp(sdp, header->video, "video") ||
      !channel_->Ask("SET_PARAMETER", channel_->url(), {kUserAgent})) {
    return false;
  }
  const std::string bandwidth = std::to_string(kUnlimitedBandwidth);
  const auto reply =
      channel_->Ask("PLAY", channel_->url(),
                    {kUserAgent, kWholeRange, kNormalSpeed, "Bandwidth: " + bandwidth,
                     "X-Accelerate-Streaming: AccelDuration = 18000;AccelBandwidth=" + bandwidth});
  if (!reply || !reply->IsSuccess()) return false;
  buffer_->Add(bytes);
  packet_size_ = header->properties.packet_size;
  size_ = header->properties.file_size;
  return true;
}

bool WmsSession::SetUp(const Sdp& sdp, const std::vector<AsfStream>& streams,
                       const char* fallback_control) {
  if (streams.empty()) return true;
  const auto chosen = std::ranges::find(streams, true, &AsfStream::chosen);
  const auto section = std::ranges::find_if(sdp.streams, [&](const SdpSection& section) {
    return chosen != streams.end() &&
           section.Number("a=stream:") == static_cast<uint64_t>(chosen->number());
  });
  std::string url = section != sdp.streams.end() ? section->Text("a=control:") : fallback_control;
  if (url.find_first_of("\r\n") != url.npos) return false;
  if (url.find("://") == url.npos) url = channel_->url() + "/" + url;
  return channel_->Ask("SETUP", url, {kSupported, kTransport}).has_value();
}

bool WmsSession::ReceivePacket() {
  while (const std::optional<RtspMessage> message = channel_->Next()) {
    if (message->kind == RtspMessage::kMedia) return AddPacket(message->body);
    if (IsEndOfEntry(*message)) return AwaitNextEntry();
    channel_->Answer(*message);
  }
  return false;
}

bool WmsSession::AddPacket(std::string_view rtp) {
  base::BigEndianReader fields(rtp);
  const int sources = fields.Number<uint8_t>() & 0x0F;
  const auto flags = fields.Skip(11 + 4 * sources).Number<uint8_t>();
  fields.Skip(3 + 4 * std::popcount(flags & kOptionalFields));
  if (!fields.ok() || !buffer_->AddPadded(fields.rest(), packet_size_)) return false;
  if (++packet_count_ % kPacketsPerKeepAlive == 0) channel_->Tell("GET_PARAMETER");
  return true;
}

bool WmsSession::AwaitNextEntry() {
  const auto deadline = base::TimeTicks::Now() + base::TimeDelta::FromSeconds(kSecondsForAnnounce);
  std::optional<RtspMessage> message;
  do {  // the answer to a keep-alive may still be on its way
    message = channel_->Next(deadline - base::TimeTicks::Now());
  } while (message && message->kind == RtspMessage::kReply);
  const bool is_announced = message && message->kind == RtspMessage::kAnnounce;
  if (is_announced) channel_->Answer(*message);
  is_finished_ = !is_announced || !PlayEntry(Sdp::Parse(message->body));
  if (!is_finished_) size_ = 0;
  return true;
}

}  // namespace playcore
