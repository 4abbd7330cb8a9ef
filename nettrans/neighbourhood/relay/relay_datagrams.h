// What relays and their clients send each other. Peers depend on every byte.
//
// A datagram begins with the word 305 and a byte for its kind. Numbers are
// little-endian, addresses in network byte order.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "common/socket_address.h"

namespace zenmo_network::detail {

inline constexpr uint16_t kRelayCommand = 305;

struct RelayDatagram {
  enum Kind : uint8_t {
    kCheckReply1 = 1,  // of a NAT check, with a layout of its own
    kCheckReply2 = 2,
    kRegister = 100,         // u32 sender
    kAccepted = 101,         // the same
    kClosing = 102,          // the same
    kKeepAlive = 104,        // the same
    kKeepAliveAnswer = 105,  // the same
    kToUser = 110,           // u32 target user, u32 sender, u16 length, data
    kToAddress = 202,        // u32 address, u16 port, u32 target user, data
  };

  // None for an unknown kind, and for one that is shorter than its layout.
  static std::optional<RelayDatagram> Parse(std::span<const uint8_t> bytes);
  // Empty when it is too long.
  std::vector<uint8_t> Build() const;
  // At most 1390 bytes may follow the kind.
  static bool IsTooLong(std::span<const uint8_t> bytes);

  Kind kind;
  uint32_t sender_user = 0;
  uint32_t target_user = 0;
  zenmo::SocketAddress target;
  std::span<const uint8_t> data;
};

// A relay's answer to a message for a user: whether it knows that user.
std::vector<uint8_t> BuildReceipt(int32_t client_version, bool found,
                                  std::span<const uint8_t> data);

// Tells the servers through which relay a user is reached.
std::vector<uint8_t> BuildAnnouncement(uint32_t user_id, int32_t nat_type,
                                       zenmo::SocketAddress relay);

// Asks the servers for relays.
inline constexpr uint16_t kCandidateCommand = 137;
inline constexpr size_t kCandidatesInAnswer = 3;
std::vector<uint8_t> BuildCandidateRequest(int32_t client_version, uint32_t user_id);
// The whole entries of the answer, up to three. None when it says that it has none.
std::optional<std::vector<zenmo::SocketAddress>> ParseCandidates(std::span<const uint8_t> answer);

}  // namespace zenmo_network::detail
