/*
 * Cuts ASF and RealMedia files into what a streaming server sends: a description and single
 * packets. AsfSong takes the header first, reads the packet size from it, then slices the rest and
 * strips the padding, which Padded puts back as zeros. RealSong walks the chunks up to DATA, turns
 * each MDPR chunk into SDP, and then collects the packets.
 */
#include "tests/support/servers/streaming/songs.h"

#include "platform/base/numbers.h"
#include "tests/support/servers/streaming/wire.h"

namespace test {
namespace {

constexpr size_t kDataObjectHead = 50;

size_t FilePropertiesIn(const std::string& header) { return header.find("\xA1\xDC\xAB\x8C"); }

// Three bytes of error correction, two of flags, and the padding's length in 0 to 2 bytes.
std::string WithoutPadding(const std::string& packet) {
  const int field = packet[3] >> 3 & 3;
  const size_t padding = LittleEndianAt(packet, 5, field);
  // The new head has 7 bytes and the old one 5 + field, so from two bytes of padding on the result
  // is sure to be shorter.
  if (padding < 2) return packet;
  const std::string rest = packet.substr(5 + field, packet.size() - 5 - field - padding);
  // Clears the type of the padding length and announces a packet length of two bytes instead. Of
  // 3200 bytes with field 2 and padding 200, 2993 remain, and the length says 3000.
  const char flags = static_cast<char>((packet[3] & ~0x18) | 0x40);
  return packet.substr(0, 3) + flags + packet[4] + LittleEndian(7 + rest.size(), 2) + rest;
}

// The duration is an estimate: ffmpeg doesn't write one for every codec.
std::string DescribeStream(const std::string& chunk, size_t file_size) {
  const auto number = [&](size_t at) { return std::to_string(BigEndianAt(chunk, at, 4)); };
  // Both strings have a length byte in front: a name of 12 bytes and a type of 20 give mime 53 and
  // data 74.
  const size_t mime = 41 + BigEndianAt(chunk, 40, 1);
  const size_t data = mime + 1 + BigEndianAt(chunk, mime, 1);
  // Two rules point to codec entries 0 and 1. Entry 0 is the dummy "slow" with its length 4; entry
  // 1 is the chunk's tail, which already starts with its own length.
  const std::string table = "MLTI" + BigEndian(2, 2) + BigEndian(0, 2) + BigEndian(1, 2) +
                            BigEndian(2, 2) + BigEndian(4, 4) + "slow" + chunk.substr(data);
  std::string sdp = "m=audio 0 RTP/AVP 101\r\na=control:streamid=0\r\n";
  sdp += "a=rtpmap:101 x-pn-realaudio/1000\r\n";
  sdp +=
      "a=MaxBitRate:integer;" + number(12) + "\r\na=MaxPacketSize:integer;" + number(20) + "\r\n";
  sdp += "a=length:npt=" + std::to_string(8.0 * file_size / BigEndianAt(chunk, 12, 4)) + "\r\n";
  sdp += "a=mimetype:string;\"" + chunk.substr(mime + 1, data - mime - 1) + "\"\r\n";
  sdp += "a=OpaqueData:buffer;\"" + base::Base64Encode(table) + "\"\r\n";
  return sdp + "a=ASMRuleBook:string;\"#($Bandwidth < 67959),a=1;#($Bandwidth >= 67959),a=2;\"\r\n";
}

}  // namespace

AsfSong::AsfSong(const std::string& file)
    : header(file.substr(0, LittleEndianAt(file, 16, 8) + kDataObjectHead)),
      packet_size(LittleEndianAt(header, FilePropertiesIn(header) + kPacketSize, 4)) {
  for (size_t at = header.size(); at + packet_size <= file.size(); at += packet_size) {
    packets.push_back(WithoutPadding(file.substr(at, packet_size)));
  }
}

// Changes the header alone: packet_size keeps what the constructor read.
AsfSong& AsfSong::Set(Field field, uint32_t value) {
  header.replace(FilePropertiesIn(header) + field, 4, LittleEndian(value, 4));
  return *this;
}

std::string AsfSong::Padded() const {
  std::string file = header;
  for (const std::string& packet : packets)
    file.append(packet).append(packet_size - packet.size(), 0);
  return file;
}

RealSong::RealSong(const std::string& file) {
  sdp = "v=0\r\ns=song\r\na=IsRealDataType:integer;1\r\na=StreamCount:integer;1\r\n";
  size_t at = 0;
  for (; file.substr(at, 4) != "DATA"; at += BigEndianAt(file, at + 4, 4)) {
    if (file.substr(at, 4) != "MDPR") continue;
    sdp += DescribeStream(file.substr(at, BigEndianAt(file, at + 4, 4)), file.size());
  }
  // Skips the head of DATA. A packet's length includes its own 12 bytes of head, so 612 means 600
  // bytes of payload and a step of 612.
  for (at += 18; at + 12 < file.size(); at += BigEndianAt(file, at + 2, 2)) {
    packets.push_back({static_cast<uint32_t>(BigEndianAt(file, at + 6, 4)),
                       file.substr(at + 12, BigEndianAt(file, at + 2, 2) - 12)});
  }
}

}  // namespace test
