#include "playcore/sources/protocols/rtsp/rtsp_channel.h"

#include <utility>

#include "platform/base/fields.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "playcore/sources/protocols/packets/receive.h"
#include "playcore/sources/protocols/transport/tunnel.h"

namespace playcore {
namespace {

constexpr int kDefaultPort = 554;
constexpr int kFrameHeadSize = 4;  // "$", the channel, the length

// By the beginning of the first line, of which four characters tell enough.
std::optional<RtspMessage::Kind> KindOf(std::string_view text) {
  constexpr std::pair<std::string_view, RtspMessage::Kind> kKinds[] = {
      {"RTSP", RtspMessage::kReply},
      {"SET_PARAMETER", RtspMessage::kSetParameter},
      {"GET_PARAMETER", RtspMessage::kGetParameter},
      {"OPTIONS", RtspMessage::kOptions},
      {"ANNOUNCE", RtspMessage::kAnnounce},
  };
  if (text.size() < kFrameHeadSize) return std::nullopt;
  for (const auto& [name, kind] : kKinds) {
    if (base::EqualsIgnoreCase(text.substr(0, name.size()), name.substr(0, text.size()))) {
      return kind;
    }
  }
  return std::nullopt;
}

// 0 when it has none.
unsigned SequenceOf(const RtspMessage& message) {
  unsigned sequence = 0;
  base::StringToUint(message.head.FindHeader("Cseq").value_or(""), &sequence);
  return sequence;
}

}  // namespace

RtspChannel::RtspChannel(const ParsedUrl& url, const StopSignal* stop)
    : host_(url.host),
      port_(url.PortOr(kDefaultPort)),
      server_url_("rtsp://" + EscapeRequestUri(host_) + ":" + std::to_string(port_)),
      url_(server_url_ + EscapeRequestUri(url.path)),
      connection_(stop) {}

bool RtspChannel::Connect(const StreamOptions& options) {
  sequence_ = 1;
  last_unawaited_ = 0;
  server_ = session_ = challenge_ = std::nullopt;
  return ConnectThroughTunnel(&connection_, host_, port_, options);
}

bool RtspChannel::Send(std::string_view method, const std::string& url,
                       const std::vector<std::string>& lines) {
  HttpMessage request{std::string(method) + " " + url + " RTSP/1.0",
                      {"Cseq: " + std::to_string(sequence_++)}};
  if (session_) request.headers.push_back("Session: " + *session_);
  request.headers.insert(request.headers.end(), lines.begin(), lines.end());
  return connection_.Send(request.ToText());
}

void RtspChannel::Tell(std::string_view method) {
  last_unawaited_ = sequence_;
  Send(method, url_, {});
}

std::optional<RtspMessage> RtspChannel::Ask(std::string_view method, const std::string& url,
                                            const std::vector<std::string>& lines) {
  if (!Send(method, url, lines)) return std::nullopt;
  while (std::optional<RtspMessage> reply = Next()) {
    if (reply->kind == RtspMessage::kMedia) break;
    // The reply to a request that nobody waited for may come first.
    const bool is_late = reply->kind == RtspMessage::kReply && SequenceOf(*reply) != 0 &&
                         SequenceOf(*reply) <= last_unawaited_;
    if (!is_late) return reply;
  }
  return std::nullopt;
}

// A failure is left to the next read: what the server has sent is still good.
void RtspChannel::Answer(const RtspMessage& message) {
  if (message.kind == RtspMessage::kReply || message.kind == RtspMessage::kMedia) return;
  const HttpMessage answer{
      "RTSP/1.0 200 OK",
      {"Cseq: " + std::to_string(SequenceOf(message)), "Session: " + session_.value_or("")}};
  connection_.Send(answer.ToText());
}

std::optional<RtspMessage> RtspChannel::Next(base::TimeDelta patience) {
  const base::TimeTicks deadline = base::TimeTicks::Now() + patience;
  while (connection_.WaitReadable(deadline - base::TimeTicks::Now())) {
    const std::optional<std::string> head = Receive(&connection_, kFrameHeadSize);
    if (!head) break;
    if (KindOf(*head)) {
      connection_.PushBack(*head);
      return ReceiveText();
    }
    base::BigEndianReader fields(*head);
    if (fields.Bytes(1) != "$") break;
    const auto channel = fields.Number<uint8_t>();
    std::optional<std::string> frame = Receive(&connection_, fields.Number<uint16_t>());
    if (!frame) break;
    if (channel == 0) return RtspMessage{RtspMessage::kMedia, {}, std::move(*frame)};
  }
  return std::nullopt;
}

std::optional<RtspMessage> RtspChannel::ReceiveText() {
  std::optional<HttpMessage> head = HttpMessage::Read(&connection_);
  const auto kind = head ? KindOf(head->first_line) : std::nullopt;
  std::optional<std::string> body = kind ? ReceiveBody(&connection_, *head) : std::nullopt;
  if (!body) return std::nullopt;
  if (auto value = head->FindHeader("Server")) server_ = std::move(value);
  if (auto value = head->FindHeader("Session")) session_ = std::move(value);
  if (auto value = head->FindHeader("RealChallenge1")) challenge_ = std::move(value);
  return RtspMessage{*kind, std::move(*head), std::move(*body)};
}

}  // namespace playcore
