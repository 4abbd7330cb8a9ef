// The frames that commands travel in as UDP datagrams. Servers and peers depend
// on every byte.
//
// The first byte tells the kind. Numbers are little-endian, addresses are as a
// socket address holds them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/socket_address.h"
#include "nettrans/include/recv_package.h"

namespace zenmo_network::detail {

inline constexpr size_t kLargestDatagram = 2048;
inline constexpr size_t kLargestFramePayload = 1500;
inline constexpr size_t kFragmentPayload = 1400;
inline constexpr size_t kMostFragments = 32;

enum DatagramKind : uint8_t {
  kLegacyFrame = 50,
  kLegacyFrame90 = 51,
  kLegacyFrame53 = 53,
  kPeerPacket = 60,
  kCrc16Frame = 100,
  kCrc32Frame = 101,
  kPlainFrame = 103,
  kFragment = 105,
  kEchoRequest = 110,
};

// Both are empty for a payload beyond kLargestFramePayload.
std::vector<uint8_t> BuildCrc16Frame(uint64_t serial, std::span<const uint8_t> payload);
std::vector<uint8_t> BuildCrc32Frame(uint64_t serial, std::span<const uint8_t> payload);

// Checks a datagram of any kind but fragments and echo requests, sets the serial
// and finds the payload. False for one that is unknown, short or damaged.
bool DecodeFrame(RecvPackage* message);

// Relays forward a fragment for clients that can't reach each other.
enum FragmentFlags : uint8_t { kPleaseRelay = 1, kRelayed = 2 };

struct FragmentHeader {
  static constexpr size_t kSize = 28;

  uint8_t flags = 0;
  zenmo::SocketAddress peer;  // the destination, or the first sender once relayed
  uint64_t serial = 0;
  uint16_t total_length = 0;  // of the whole message
  uint8_t number = 0;
  uint8_t count = 0;
  uint32_t missing = 0;  // a bit for each fragment that the sender waits for
};

std::vector<uint8_t> BuildFragment(const FragmentHeader& header, std::span<const uint8_t> payload);
// Unscrambles in place; the payload follows the header.
bool DecodeFragment(std::span<uint8_t> datagram, FragmentHeader* header);

// Turns a request to relay into what the destination gets, with `sender` in its
// place. False for a datagram that is none.
bool TakeRelayRequest(std::span<uint8_t> datagram, zenmo::SocketAddress sender,
                      zenmo::SocketAddress* destination);

}  // namespace zenmo_network::detail
