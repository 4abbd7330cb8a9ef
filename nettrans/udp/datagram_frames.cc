#include "nettrans/udp/datagram_frames.h"

#include <algorithm>

#include "common/little_endian.h"
#include "common/scramble.h"

namespace zenmo_network::detail {
namespace {

using zenmo::ReadLittleEndian;
using zenmo::WriteLittleEndian;

constexpr size_t kFrameHeader = 13;  // of all frames that carry a serial

// Where a fragment's numbers stand; from kScrambledFrom on it is scrambled.
constexpr size_t kFlags = 1;
constexpr size_t kPeerIp = 2;
constexpr size_t kPeerPort = 6;
constexpr size_t kChecksum = 8;
constexpr size_t kScrambledFrom = 12;
constexpr size_t kTotalLength = 20;
constexpr size_t kNumber = 22;
constexpr size_t kCount = 23;
constexpr size_t kMissing = 24;

std::vector<uint8_t> Frame(DatagramKind kind, size_t header, std::span<const uint8_t> payload) {
  std::vector<uint8_t> frame(header + payload.size());
  frame[0] = kind;
  std::copy(payload.begin(), payload.end(), frame.begin() + header);
  return frame;
}

void WritePeer(uint8_t* datagram, zenmo::SocketAddress peer) {
  WriteLittleEndian(datagram + kPeerIp, peer.ip);
  WriteLittleEndian(datagram + kPeerPort, peer.port);
}

zenmo::SocketAddress ReadPeer(const uint8_t* datagram) {
  return {ReadLittleEndian<uint32_t>(datagram + kPeerIp),
          ReadLittleEndian<uint16_t>(datagram + kPeerPort)};
}

// The older kinds: a CRC-32 of what follows it, and no serial.
bool DecodeLegacy(RecvPackage* message, size_t shortest) {
  const std::span<uint8_t> bytes(message->buffer);
  return bytes.size() >= shortest &&
         zenmo::Crc32(bytes.subspan(5)) == ReadLittleEndian<uint32_t>(&bytes[1]);
}

// Delivers the payload behind a version number, which stood in no frame.
bool DecodeLegacyFrame(RecvPackage* message, uint16_t version) {
  if (!DecodeLegacy(message, 5)) return false;
  message->payloadOffset = 3;
  WriteLittleEndian(&message->buffer[3], version);
  return true;
}

bool DecodeWithSerial(RecvPackage* message) {
  const std::span<uint8_t> bytes(message->buffer);
  if (bytes.size() < kFrameHeader) return false;
  size_t serial = 5;
  if (bytes[0] == kCrc16Frame) {
    serial = 3;
    const uint16_t crc = ReadLittleEndian<uint16_t>(&bytes[1]);
    if (zenmo::UnscrambleBuffer(bytes.subspan(3)) != crc) return false;
  } else if (bytes[0] == kCrc32Frame) {
    const uint32_t crc = ReadLittleEndian<uint32_t>(&bytes[1]);
    if (!zenmo::CrcTableUnscramble(bytes.subspan(5), crc)) return false;
  }
  message->serial = ReadLittleEndian<uint64_t>(&bytes[serial]);
  message->payloadOffset = kFrameHeader;
  return true;
}

}  // namespace

std::vector<uint8_t> BuildCrc16Frame(uint64_t serial, std::span<const uint8_t> payload) {
  if (payload.size() > kLargestFramePayload) return {};
  std::vector<uint8_t> frame = Frame(kCrc16Frame, kFrameHeader, payload);
  WriteLittleEndian(&frame[3], serial);
  frame[11] = 1;
  frame[12] = 1;
  WriteLittleEndian(&frame[1], zenmo::ScrambleBuffer(std::span(frame).subspan(3)));
  return frame;
}

std::vector<uint8_t> BuildCrc32Frame(uint64_t serial, std::span<const uint8_t> payload) {
  if (payload.size() > kLargestFramePayload) return {};
  std::vector<uint8_t> frame = Frame(kCrc32Frame, kFrameHeader, payload);
  WriteLittleEndian(&frame[5], serial);
  WriteLittleEndian(&frame[1], zenmo::CrcTableScramble(std::span(frame).subspan(5)));
  return frame;
}

bool DecodeFrame(RecvPackage* message) {
  if (message->buffer.empty()) return false;
  message->protocolVer = message->buffer[0];
  switch (message->protocolVer) {
    case kLegacyFrame:
    case kLegacyFrame53: return DecodeLegacyFrame(message, 6);
    case kLegacyFrame90: return DecodeLegacyFrame(message, 90);
    case kPeerPacket: message->payloadOffset = 16; return DecodeLegacy(message, 16);
    case kCrc16Frame:
    case kCrc32Frame:
    case kPlainFrame: return DecodeWithSerial(message);
    default: return false;
  }
}

std::vector<uint8_t> BuildFragment(const FragmentHeader& header, std::span<const uint8_t> payload) {
  std::vector<uint8_t> frame = Frame(kFragment, FragmentHeader::kSize, payload);
  frame[kFlags] = header.flags;
  WritePeer(frame.data(), header.peer);
  WriteLittleEndian(&frame[kScrambledFrom], header.serial);
  WriteLittleEndian(&frame[kTotalLength], header.total_length);
  frame[kNumber] = header.number;
  frame[kCount] = header.count;
  WriteLittleEndian(&frame[kMissing], header.missing);
  WriteLittleEndian(&frame[kChecksum],
                    zenmo::CrcTableScramble(std::span(frame).subspan(kScrambledFrom)));
  return frame;
}

bool DecodeFragment(std::span<uint8_t> datagram, FragmentHeader* header) {
  if (datagram.size() < FragmentHeader::kSize || datagram[0] != kFragment ||
      !zenmo::CrcTableUnscramble(datagram.subspan(kScrambledFrom),
                                 ReadLittleEndian<uint32_t>(&datagram[kChecksum]))) {
    return false;
  }
  header->flags = datagram[kFlags];
  header->peer = ReadPeer(datagram.data());
  header->serial = ReadLittleEndian<uint64_t>(&datagram[kScrambledFrom]);
  header->total_length = ReadLittleEndian<uint16_t>(&datagram[kTotalLength]);
  header->number = datagram[kNumber];
  header->count = datagram[kCount];
  header->missing = ReadLittleEndian<uint32_t>(&datagram[kMissing]);
  return true;
}

bool TakeRelayRequest(std::span<uint8_t> datagram, zenmo::SocketAddress sender,
                      zenmo::SocketAddress* destination) {
  if (datagram.size() < 8 || datagram[0] != kFragment || !(datagram[kFlags] & kPleaseRelay)) {
    return false;
  }
  datagram[kFlags] &= ~kPleaseRelay;
  *destination = ReadPeer(datagram.data());
  WritePeer(datagram.data(), sender);
  return true;
}

}  // namespace zenmo_network::detail
