/*
 * Plays Windows Media streams that come in frames over HTTP. Start runs Describe, which collects
 * the ASF header from the first answer, and then Play, which picks streams from that header and
 * asks for them. From then on Read fills buffer_ through ReceivePacket, which turns frames into
 * file bytes. CollectHeader serves both phases and sets packet_size_, which data frames need for
 * their padding, so a header has to come before data. If the first answer isn't framed, the base
 * class takes over its body and Play is left out.
 */
#include "playcore/sources/protocols/mms/mms_http_stream.h"

#include <algorithm>

#include "platform/base/fields.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "playcore/sources/protocols/mms/mms_frame.h"
#include "playcore/sources/protocols/packets/receive.h"

namespace playcore {
namespace {

constexpr int kPacketsPerKeepAlive = 200;
constexpr int kKeepAliveConnectSeconds = 4;

constexpr char kFromTheBeginning[] =
    "Pragma: no-cache,rate=1.000,stream-time=0,stream-offset=4294967295:4294967295,"
    "packet-num=4294967295,max-duration=0";

// As the header object tells it; 0 until that has come.
uint64_t ToldSize(std::string_view header) {
  return base::LittleEndianReader(header).Skip(16).Number<uint64_t>();
}

}  // namespace

// ---- Requests

HttpMessage MmsHttpStream::Request(std::string_view method,
                                   const std::vector<std::string>& lines) const {
  // A proxy needs the absolute address. It is put together from host, port and path, so the login
  // goes into its own header and not into the request line.
  const std::string uri =
      options_.http_proxy ? "http://" + url_.host_and_port + url_.path : RequestUri();
  HttpMessage request{HttpRequestLine(method, uri),
                      {"Accept: */*", "User-Agent: NSPlayer/11.08.0005.0000"}};
  if (auto login = BasicAuthorization(url_)) request.headers.push_back(std::move(*login));
  request.headers.push_back("Host: " + EscapeRequestUri(url_.host).substr(0, 220));
  request.headers.push_back("Pragma: xclientGuid={00000000-0000-0000-0000-000000000000}");
  request.headers.insert(request.headers.end(), lines.begin(), lines.end());
  return request;
}

std::optional<HttpMessage> MmsHttpStream::Get(const std::vector<std::string>& lines) {
  std::optional<HttpMessage> response = Connect() ? Exchange(Request("GET", lines)) : std::nullopt;
  if (!response) return std::nullopt;
  constexpr std::string_view kClientId = "client-id=";
  for (const std::string& pragma : response->FindHeaders("Pragma")) {
    const size_t at = pragma.find(kClientId);
    if (at != pragma.npos) base::StringToUint(pragma.substr(at + kClientId.size()), &client_id_);
  }
  return response;
}

std::string MmsHttpStream::ClientIdLine() const {
  return "Pragma: client-id=" + std::to_string(client_id_);
}

// ---- The start

bool MmsHttpStream::Start() {
  if (Describe() && (!is_framed_ || Play())) return true;
  connection_.Reset();
  return false;
}

bool MmsHttpStream::Describe() {
  const std::optional<HttpMessage> response = Get({kFromTheBeginning, "Connection: Close"});
  if (!response) return false;
  is_framed_ = MayBeFramed(*response);
  while (is_framed_ && !HasWholeHeader()) {
    const std::optional<MmsFrame> frame = MmsFrame::Read(&connection_);
    if (!frame) return false;
    // A strange frame at the very start means ordinary content. Once a part of a header has come,
    // the same frame is a failure.
    if (header_.empty() &&
        (frame->type == MmsFrame::kOther || frame->type == MmsFrame::kResponse)) {
      is_framed_ = false;
    } else if (frame->type != MmsFrame::kHeader || !CollectHeader(frame->payload)) {
      return false;
    }
  }
  if (!is_framed_) BeginBody(*response);
  return true;
}

bool MmsHttpStream::Play() {
  const std::optional<AsfHeader> header = ParseAsfHeader(header_);
  if (!header) return false;
  header_.clear();  // the answer brings it again

  const std::vector<AsfStream> streams = header->AllStreams();
  std::string entries;
  for (const AsfStream& stream : streams) {
    // A chosen stream with flags 1 and another with flags 2 give "ffff:1:0 ffff:2:2 ", with the
    // space at the end.
    entries += base::StringPrintf("ffff:%d:%d ", stream.flags, stream.chosen ? 0 : 2);
  }
  const std::optional<HttpMessage> response = Get(
      {kFromTheBeginning, ClientIdLine(), "Pragma: version11-enabled=1", "Pragma: xPlayStrm=1",
       "Pragma: LinkBW=2147483647, AccelBW=2147483647, AccelDuration=18000",
       "Pragma: stream-switch-entry=" + entries,
       "Pragma: stream-switch-count=" + std::to_string(streams.size()), "Connection: Keep-Alive"});
  return response && MayBeFramed(*response);
}

// ---- Frames

int MmsHttpStream::Read(void* buffer, int size) {
  if (!is_framed_) return HttpStream::Read(buffer, size);
  return buffer_.Read(buffer, size, *this, &connection_, [this] { return ReceivePacket(); });
}

bool MmsHttpStream::ReceivePacket() {
  while (const std::optional<MmsFrame> frame = MmsFrame::Read(&connection_)) {
    switch (frame->type) {
      case MmsFrame::kResponse: {
        // An HTTP answer between the frames is read with its body and dropped, so that the next
        // read stands at a frame again.
        const std::optional<HttpMessage> response = HttpMessage::Read(&connection_);
        if (!response || !ReceiveBody(&connection_, *response)) return false;
        break;
      }
      case MmsFrame::kStreamChange:
        // The next header belongs to another entry: it must not be appended to the old one, and
        // its file size must not be taken for that of the whole. So the size stays 0 from here on.
        is_first_entry_ = false;
        size_ = 0;
        header_.clear();
        break;
      case MmsFrame::kHeader:
        KeepAlive();
        if (!CollectHeader(frame->payload)) return false;
        buffer_.Add(frame->payload);
        return true;
      case MmsFrame::kData: KeepAlive(); return buffer_.AddPadded(frame->payload, packet_size_);
      case MmsFrame::kEnd: is_finished_ = true; return true;
      case MmsFrame::kOther: return false;
    }
  }
  // Some servers end a broadcast without a word.
  char byte;
  const bool is_closed = connection_.WaitReadable({}) && connection_.ReadSome(&byte, 1) == 0;
  // With a known size, a connection that closes without a kEnd frame is a failure. Without one, it
  // counts as the end.
  if (size_ > 0 || !is_closed) return false;
  is_finished_ = true;
  return true;
}

bool MmsHttpStream::CollectHeader(std::string_view part) {
  header_ += part;
  // Checked with each part, so that a header that tells 2^60 bytes is refused as soon as its size
  // field has come.
  if (std::max<uint64_t>(header_.size(), ToldSize(header_)) > kLargestPiece) return false;
  if (!HasWholeHeader()) return true;
  const std::optional<AsfFileProperties> properties = FindFileProperties(header_);
  if (!properties) return false;
  packet_size_ = properties->packet_size;
  if (is_first_entry_) size_ = properties->file_size;
  return true;
}

bool MmsHttpStream::HasWholeHeader() const {
  // Below 24 bytes the told size is still 0, so the minimum keeps a mere beginning from passing
  // for a whole header.
  return header_.size() >= std::max<uint64_t>(kEmptyAsfHeaderSize, ToldSize(header_));
}

// Counts a packet. Whatever becomes of the request, the stream goes on.
void MmsHttpStream::KeepAlive() {
  // Header frames count too: one of them and 450 packets make 451, and requests go out at 200 and
  // 400.
  if (++packet_count_ % kPacketsPerKeepAlive != 0) return;
  if (!keep_alive_.is_open()) {
    const auto [host, port] = ConnectTarget();
    keep_alive_.ConnectToHost(host, port, base::TimeDelta::FromSeconds(kKeepAliveConnectSeconds));
  }
  const HttpMessage request =
      Request("POST", {ClientIdLine(), "Pragma: xKeepAliveInPause=1", "Connection: Keep-Alive"});
  // The answer isn't read here. After a failed send the connection is reset, and the attempt 200
  // frames later opens it again.
  if (!keep_alive_.Send(request.ToText())) keep_alive_.Reset();
}

}  // namespace playcore
