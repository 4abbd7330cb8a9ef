/*
 * Plays the server side of two RTSP dialects, Windows Media and Real, from songs already cut into
 * packets. Each server gives its Serve to a ScriptedServer; Serve notes the request's head,
 * answers it, and streams the song while it still handles PLAY. Replies, server requests and media
 * frames share one connection and go out through wire.Send, where cuts and damage apply.
 */
#include "tests/support/servers/streaming/rtsp_servers.h"

#include "platform/base/numbers.h"

namespace test {
namespace {

std::string Message(const std::string& head, const std::string& body = "") {
  return head + "Content-length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
}

std::string ReplyHead(const HttpRequest& request) {
  std::string head = "RTSP/1.0 200 OK\r\nCSeq: " + request.Header("CSeq").value_or("") + "\r\n";
  if (request.method != "SETUP") return head;
  const bool is_real = request.head.find("x-pn-tng") != request.head.npos;
  return head + "Session: 42\r\nTransport: " + (is_real ? "x-pn-tng/tcp" : "RTP/AVP/TCP") +
         ";unicast;interleaved=0-1\r\n";
}

std::string Request(const std::string& method, const std::string& body = "") {
  return Message(method + " rtsp://127.0.0.1/ RTSP/1.0\r\nCSeq: 77\r\n", body);
}

// Interleaved data tells its length in two bytes, so `bytes` must stay below 65,536. Frame(1, "a
// report") tells 8.
std::string Frame(char channel, const std::string& bytes) {
  return std::string{'$', channel} + BigEndian(bytes.size(), 2) + bytes;
}

// The body starts with the sign that also opens a frame, so a client that ignores Content-length
// takes it for one.
std::string Interruptions() { return Request("GET_PARAMETER", "$?") + Frame(1, "a report"); }

// Every other packet has two sources and all optional fields.
std::string RtpFrame(int number, const std::string& packet) {
  // Both heads end in 0xE0, the marker bit and the payload type 96 that Describe maps. The 2 in
  // 0x82 counts src1 and src2.
  const bool is_long = number % 2;
  const std::string optional(is_long ? 12 : 0, 'o');
  // The length counts its own three bytes, the flag byte before them and the optional fields: a
  // packet of 100 bytes tells 104, or 116 with all fields.
  return Frame(0, BigEndian(is_long ? 0x82E0 : 0x80E0, 2) + BigEndian(number, 2) +
                      BigEndian(number, 4) + "ssrc" + (is_long ? "src1src2" : "") +
                      (is_long ? '\x78' : '\x40') +
                      BigEndian(4 + optional.size() + packet.size(), 3) + optional + packet);
}

// An answer starts with "RTSP/1.0", and the parser takes the first word of a head for the method.
bool IsAnswer(const HttpRequest& request) { return request.method.starts_with("RTSP"); }

}  // namespace

// server_ is declared last, so wire and the playlist exist before it can call Serve, and outlive
// it.
WmsRtspServer::WmsRtspServer(std::vector<AsfSong> playlist, Delivery delivery, std::string control)
    : wire(std::move(delivery)),
      playlist_(std::move(playlist)),
      control_(std::move(control)),
      server_(std::bind_front(&WmsRtspServer::Serve, this)) {}

std::string WmsRtspServer::Describe(const AsfSong& song) const {
  return "v=0\r\ns=song\r\na=pgmpu:data:application/vnd.ms.wms-hdr.asfv1;base64," +
         base::Base64Encode(song.header) +
         "\r\nm=audio 0 RTP/AVP 96\r\na=rtpmap:96 x-asf-pf/1000\r\na=control:" + control_ +
         "\r\na=stream:1\r\n";
}

ScriptedServer::Then WmsRtspServer::Serve(const HttpRequest& request, TcpConnection& client) {
  wire.Note(request.head);
  if (IsAnswer(request)) return ScriptedServer::kKeepOpen;
  // A DESCRIBE starts the playlist over. Without one, entry and packet numbers run on from one
  // PLAY to the next.
  if (request.method == "DESCRIBE") entry_ = packets_sent_ = 0;
  const std::string body = request.method == "DESCRIBE" ? Describe(playlist_[0]) : "";
  const bool goes_on =
      wire.Send(client, Message(ReplyHead(request) + "Server: WMServer/9.1\r\n", body)) &&
      (request.method != "PLAY" || Play(client));
  return goes_on ? ScriptedServer::kKeepOpen : ScriptedServer::kClose;
}

bool WmsRtspServer::Play(TcpConnection& client) {
  const bool is_ours = !wire.delivery.for_ffmpeg;
  for (const std::string& packet : playlist_[entry_++ % playlist_.size()].packets) {
    const int number = ++packets_sent_;
    if (!wire.Send(client,
                   (number == 2 && is_ours ? Interruptions() : "") + RtpFrame(number, packet))) {
      return true;  // what the client said before it left is still to be read
    }
    // Answers to the server's own requests may arrive first. They are noted and passed over until
    // a real request comes.
    for (bool awaits = is_ours && number % 200 == 0; awaits;) {
      const std::optional<HttpRequest> request = client.ReadRequest();
      if (!request) return false;
      wire.Note(request->head);
      awaits = IsAnswer(*request);
      if (!awaits) wire.Send(client, Message(ReplyHead(*request)));
    }
  }
  if (is_ours) wire.Send(client, Request("SET_PARAMETER", "Session: 42\r\nEOF:  true\r\n"));
  // entry_ was raised when this PLAY began, so it already names the entry that the next PLAY
  // sends.
  if (entry_ >= playlist_.size()) return !wire.delivery.hangs_up_at_the_end;
  return wire.Send(client, Request("ANNOUNCE", Describe(playlist_[entry_])));
}

RealRtspServer::RealRtspServer(RealSong song, Delivery delivery)
    : wire(std::move(delivery)),
      song_(std::move(song)),
      server_(std::bind_front(&RealRtspServer::Serve, this)) {}

ScriptedServer::Then RealRtspServer::Serve(const HttpRequest& request, TcpConnection& client) {
  wire.Note(request.head);
  if (IsAnswer(request)) return ScriptedServer::kKeepOpen;
  std::string head = ReplyHead(request);
  if (request.method == "OPTIONS") head += "RealChallenge1: 0123456789abcdef0123456789abcdef\r\n";
  if (request.method == "DESCRIBE") head += "ETag: 4711-1\r\n";
  wire.Send(client, Message(head, request.method == "DESCRIBE" ? song_.sdp : ""));
  if (request.method != "PLAY") return ScriptedServer::kKeepOpen;
  wire.Send(client, Frames());
  return wire.delivery.hangs_up_at_the_end ? ScriptedServer::kClose : ScriptedServer::kKeepOpen;
}

// Every third packet stands behind a control packet.
std::string RealRtspServer::Frames() const {
  // The length field, 9, counts the whole control packet: 3 + 2 + 4 bytes.
  const std::string control = BigEndian(0x80FF08, 3) + BigEndian(9, 2) + BigEndian(0, 4);
  std::string frames;
  for (size_t i = 0; i < song_.packets.size(); ++i) {
    const RealSong::Packet& packet = song_.packets[i];
    if (i == 1 && !wire.delivery.for_ffmpeg) frames += Interruptions();
    // Ten bytes stand before the payload. Stream 1 gives 0x42 in the first, and a key packet gives
    // 0 in the fourth.
    frames += Frame(0, (i % 3 == 2 ? control : "") + BigEndian(0x40 + 2 * packet.stream, 1) +
                           BigEndian(i, 2) + BigEndian(!packet.is_key, 1) +
                           BigEndian(packet.time, 4) + BigEndian(0, 2) + packet.payload);
  }
  return frames + Frame(0, BigEndian(0x80FF06, 3) + BigEndian(0, 8));
}

}  // namespace test
