/*
 * Plays an ASF file over an MMS command connection. Start keeps a fixed order: connect, open the
 * file, fetch the header, switch the streams, start playing; a step that fails ends it. The
 * header's bytes go into buffer_ first, and Read then adds data packets behind them through
 * ReceivePacket. Commands and packets come through the same channel, so messages are told apart by
 * their kind.
 */
#include "playcore/sources/protocols/mms/mms_tcp_stream.h"

#include "platform/base/fields.h"
#include "playcore/sources/protocols/transport/tunnel.h"

namespace playcore {
namespace {

constexpr int kDefaultPort = 1755;
constexpr size_t kLargestHeader = 8192;

constexpr char kPlayer[] =
    "\x1C\x03NSPlayer/7.0.0.1956; {33715801-BAB3-9D85-24E9-03B90328270A}; Host: ";
// Only text: the packets come on the connection that there is.
constexpr char kTransport[] = R"(\\192.168.0.1\TCP\1037)";

}  // namespace

bool MmsTcpStream::Start() {
  const bool is_open =
      ConnectThroughTunnel(&connection_, url_.host, url_.PortOr(kDefaultPort), options_) &&
      OpenFile();
  const std::optional<std::string> header = is_open ? FetchHeader() : std::nullopt;
  return header && Play(*header);
}

bool MmsTcpStream::OpenFile() {
  // The name goes without the leading slash: "/a%20b" opens "a b".
  const std::string name = url_.path.empty() ? "" : PercentDecode(url_.path.substr(1));
  base::LittleEndianWriter funnel, file;
  funnel.Zeros(8).U16(2).U16(0).Bytes(MmsText(kTransport));
  file.Zeros(8).Bytes(MmsText(name));
  return channel_.Ask(MmsCommand::kConnect, 0, 0x0004000B, MmsText(kPlayer + url_.host)) &&
         channel_.Ask(MmsCommand::kConnectFunnel, 0, 0, funnel.bytes()) &&
         channel_.Ask(MmsCommand::kOpenFile, 0, 0, file.bytes());
}

std::optional<std::string> MmsTcpStream::FetchHeader() {
  base::LittleEndianWriter request;
  request.Zeros(32).U32(MmsMessage::kHeaderPacket).Zeros(4);
  if (!channel_.Send(MmsCommand::kReadHeader, 1, 0, request.bytes())) return std::nullopt;
  std::string header;
  while (!header.ends_with("\x01\x01")) {  // the last field before the data packets
    const std::optional<MmsMessage> message = channel_.Next();
    // A data packet can't belong here, since playing hasn't been asked for yet.
    if (!message || message->kind == MmsMessage::kDataPacket) return std::nullopt;
    header += message->packet;
    // The server decides how many pieces come, so their sum has to be limited here.
    if (header.size() > kLargestHeader) return std::nullopt;
  }
  return header;
}

bool MmsTcpStream::Play(const std::string& header_bytes) {
  const std::optional<AsfHeader> header = ParseAsfHeader(header_bytes);
  if (!header) return false;
  buffer_.Add(header_bytes);
  size_ = header->properties.file_size;
  packet_size_ = header->properties.packet_size;

  base::LittleEndianWriter request;
  // The kind named at the end is the one that ReceivePacket accepts as a packet.
  request.Zeros(8).U32(UINT32_MAX).U32(UINT32_MAX).Zeros(4).U32(MmsMessage::kDataPacket);
  return SwitchStreams(*header) && channel_.Send(MmsCommand::kStartPlaying, 1, 0, request.bytes());
}

bool MmsTcpStream::SwitchStreams(const AsfHeader& header) {
  const std::vector<AsfStream> streams = header.AllStreams();
  base::LittleEndianWriter entries;
  for (const AsfStream& stream : streams) {
    entries.U16(0xFFFF).U16(stream.number()).U16(stream.chosen ? 0 : 2);
  }
  // The list begins in the second prefix.
  base::LittleEndianReader list(entries.bytes());
  // An entry has 6 bytes, and the first 4 of the list travel as the prefix. If stream 1 is the
  // only one and chosen, prefix2 is 0x0001FFFF and two zero bytes are left. ParseAsfHeader refuses
  // a header without streams, so the 4 bytes are there.
  const auto prefix2 = list.Number<uint32_t>();
  return channel_.Ask(MmsCommand::kStreamSwitch, static_cast<uint32_t>(streams.size()), prefix2,
                      list.rest());
}

int MmsTcpStream::Read(void* buffer, int size) {
  return buffer_.Read(buffer, size, *this, &connection_, [this] { return ReceivePacket(); });
}

bool MmsTcpStream::ReceivePacket() {
  while (const std::optional<MmsMessage> message = channel_.Next()) {
    if (message->kind != MmsMessage::kCommand) {
      return message->kind == MmsMessage::kDataPacket &&
             buffer_.AddPadded(message->packet, packet_size_);
    }
    // Other commands are passed over, and the loop goes on to the next message.
    if (message->command == MmsCommand::kEndOfStream) {
      is_finished_ = true;
      return true;
    }
  }
  return false;
}

}  // namespace playcore
