/*
 * Two servers that stream ASF songs, one by binary commands over TCP and one by framed HTTP
 * answers, and note in their Wire what clients send. Each builds a reply as one string, with other
 * messages mixed in among the song's packets, and hands it to Wire to send. The TCP server accepts
 * and serves on a single thread, while the HTTP server is the script of a ScriptedServer.
 */
#include "tests/support/servers/streaming/mms_servers.h"

#include <sys/socket.h>

namespace test {
namespace {

constexpr int kPing = 0x1B;
constexpr int kPlay = 0x07;

std::string CommandHead() { return LittleEndian(1, 4) + LittleEndian(0xB00BFACE, 4); }

// The command has 64 bytes. Its length field, 48, counts those after the first 16, and the number
// lies at offset 36, where Serve also looks for it in requests.
std::string Command(int number) {
  return CommandHead() + LittleEndian(48, 4) + "MMS " + LittleEndian(6, 4) + std::string(12, 0) +
         LittleEndian(4, 4) + LittleEndian(number, 2) + LittleEndian(4, 2) + std::string(24, 0);
}

// The length includes the 8 bytes of this head: 100 bytes of content give 108.
std::string Packet(size_t sequence, char incarnation, char flags, const std::string& bytes) {
  return LittleEndian(sequence, 4) + incarnation + flags + LittleEndian(8 + bytes.size(), 2) +
         bytes;
}

std::string HeaderFrames(const AsfSong& song) {
  return MmsHttpFrame('M', "playlist-gen-id=7") + MmsHttpFrame('H', song.header.substr(0, 20)) +
         MmsHttpFrame('H', song.header.substr(20));
}

}  // namespace

// thread_ is the last member, so all that Serve uses exists before the thread starts.
MmsTcpServer::MmsTcpServer(AsfSong song, Delivery delivery)
    : wire(std::move(delivery)), song_(std::move(song)), thread_([this] {
        while (auto client = TcpConnection::Accept(listener_)) Serve(*client);
      }) {}

MmsTcpServer::~MmsTcpServer() {
  // Ends the wait for a next client. The join also waits for Serve to finish with a current one.
  shutdown(listener_.get(), SHUT_RDWR);
  thread_.join();
}

void MmsTcpServer::Serve(TcpConnection& client) {
  for (std::string request; (request = client.Read(16)).size() == 16;) {
    if (!request.starts_with(CommandHead())) return wire.Note(request.substr(0, 4));
    // The first 16 bytes hold, at offset 8, the length of what follows them.
    request += client.Read(LittleEndianAt(request, 8, 4));
    if (request.size() < 40) return;
    wire.Note(request);
    const int command = static_cast<int>(LittleEndianAt(request, 36, 2));
    if (!wire.Send(client, Answer(command))) return;
    if (command == kPlay && wire.delivery.hangs_up_at_the_end) return;
  }
}

std::string MmsTcpServer::Answer(int command) const {
  const std::map<int, int> replies = {{0x01, 0x01}, {0x18, 0x15}, {0x02, 0x02}, {0x05, 0x06},
                                      {0x15, 0x11}, {0x33, 0x21}, {kPlay, 0x05}};
  // An unlisted command gets an empty answer, and Serve goes on to the next one.
  if (!replies.contains(command)) return "";
  const std::string ping = wire.delivery.for_ffmpeg ? "" : Command(kPing);
  std::string answer = ping + Command(replies.at(command));
  if (command == 0x15) {
    answer += Packet(0, 2, 4, song_.header.substr(0, 100)) + ping;
    answer += Packet(1, 2, 8, song_.header.substr(100));
  }
  if (command != kPlay) return answer;
  for (size_t i = 0; i < song_.packets.size(); ++i) {
    // With three packets the order is packet 0, ping, packet 1, packet 2, and then the closing
    // command.
    answer += (i == 1 ? ping : "") + Packet(i, 4, 0, song_.packets[i]);
  }
  return answer + Command(0x1E);
}

std::string MmsHttpFrame(char type, const std::string& payload) {
  // Counts what follows the first four bytes: six zeros, the length again and the payload. A
  // payload of 20 bytes gives 28, in a frame of 32.
  const std::string length = LittleEndian(8 + payload.size(), 2);
  return std::string{'$', type} + length + std::string(6, 0) + length + payload;
}

std::string MmsHttpResponse(const std::string& content_type) {
  return "HTTP/1.0 200 OK\r\nContent-Type: " + content_type +
         "\r\nPragma: features=\"seekable\"\r\nPragma: no-cache,client-id=3320437311\r\n\r\n";
}

MmsHttpServer::MmsHttpServer(std::vector<AsfSong> playlist, Delivery delivery)
    : wire(std::move(delivery)),
      playlist_(std::move(playlist)),
      server_(std::bind_front(&MmsHttpServer::Serve, this)) {}

ScriptedServer::Then MmsHttpServer::Serve(const HttpRequest& request, TcpConnection& client) {
  wire.Note(request.head);
  if (request.method == "POST") return ScriptedServer::kKeepOpen;
  if (request.method != "GET") return ScriptedServer::kClose;
  // Without this mark the client gets only the first song's headers and must connect again to
  // play.
  if (request.head.find("xPlayStrm=1") == request.head.npos) {
    wire.Send(client,
              MmsHttpResponse("application/vnd.ms.wms-hdr.ASFv1") + HeaderFrames(playlist_[0]));
    return ScriptedServer::kClose;
  }
  // The length, 4, and a zero reason of four bytes, which complete both the "$C" between songs and
  // the final "$E".
  const std::string no_reason = LittleEndian(4, 2) + LittleEndian(0, 4);
  std::string answer = MmsHttpResponse();
  for (const AsfSong& song : playlist_) {
    answer += (&song == &playlist_[0] ? "" : "$C" + no_reason) + HeaderFrames(song);
    for (size_t i = 0; i < song.packets.size(); ++i) {
      // Every second packet starts with 0xA4, which is "$" with its top bit set.
      answer += MmsHttpFrame('D', song.packets[i]).replace(0, 1, i % 2 ? "\xA4" : "$");
      // The response's body begins like an end frame, though the real one is still to come.
      if (i == 1) answer += MmsHttpFrame('M', "") + HttpAnswer(200, "$E.");
    }
  }
  wire.Send(client, answer + "$E" + no_reason);
  return wire.delivery.hangs_up_at_the_end ? ScriptedServer::kClose : ScriptedServer::kKeepOpen;
}

}  // namespace test
