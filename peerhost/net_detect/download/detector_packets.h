// What the download detector says to lookup servers and peers, and what the servers answer; see
// also peer_messages.h. Numbers have their lowest byte first, addresses are in network byte order.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "common/socket_address.h"
#include "platform/base/md5.h"

namespace zenmo_network::detail {

enum DetectorCommand : uint16_t {
  kCallMeCommand = 42,
  kLookupServersCommand = 44,  // under which the core lists the lookup servers
  kChecksumCommand = 50,
  kLookupCommand = 299,  // and its reply
};

// Who asks, and for which file.
struct Requester {
  base::MD5Digest file_hash;
  uint32_t user_id;
  uint16_t client_version;
  uint8_t nat_type;
};

std::vector<uint8_t> WriteLookupRequest(const Requester& from, const std::string& machine_id,
                                        uint16_t app_id, uint8_t padding);
std::vector<uint8_t> WriteChecksumRequest(const Requester& from);
// Asks a peer behind a NAT to send its checksum reply to `own_address`.
std::vector<uint8_t> WriteCallMe(const Requester& from, zenmo::SocketAddress own_address,
                                 int32_t peer_id);

struct FileOwner {
  int32_t peer_id = 0;
  zenmo::SocketAddress address = {};
  uint8_t nat_type = 0;
  uint8_t isp = 0;
  uint8_t source_type = 0;
  uint8_t download_type = 0;
};

struct LookupReply {
  bool succeeded() const { return result == 144; }

  base::MD5Digest file_hash = {};
  uint16_t result = 0;
  int32_t error_bitmap = 0;
  // The rest only after a success.
  uint16_t owner_count = 0;
  std::vector<FileOwner> owners;  // up to the first negative peer id
  uint8_t more_results = 0;
};

// None for a reply that is shorter than its fields.
std::optional<LookupReply> ReadLookupReply(std::span<const uint8_t> bytes);

}  // namespace zenmo_network::detail
