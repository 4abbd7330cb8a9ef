// The request for new server lists, and the configuration service's reply.
#pragma once

#include <optional>
#include <string>

#include "nettrans/ack/server_lists.h"

namespace zenmo_network::detail {

// What the service has told so far. A request names its versions, so that only what is
// newer comes back.
struct KnownLists {
  std::string isp;  // the codes of the provider and of its area
  std::string area;
  ServiceLists services;
  UrlHostMap url_hosts;
};

// Who asks.
struct UpdateClient {
  uint32_t version = 0;
  std::string machine_id;
  std::string secret;         // signs the request, and is neither sent nor logged
  uint32_t reply_offset = 0;  // where the scrambling of the reply enters the table
};

// The body of the POST; the time is in seconds since 1970.
std::string BuildUpdateBody(const UpdateClient& client, const KnownLists& known,
                            int64_t client_time);

struct UpdateReply {
  uint32_t status = 0;  // 0 rejects the request
  uint32_t isp = 0;
  uint32_t area = 0;
  uint32_t time = 0;  // the server's, in seconds
  // Both are JSON text, unscrambled but not yet checked.
  std::optional<std::string> url_host_map;
  std::string data;
};

// The body may be a gzip or zlib stream. Nothing when it unfolds to more than 4 MiB, is no
// JSON object, or has a member of the wrong type.
std::optional<UpdateReply> ParseUpdateReply(std::string body, uint32_t reply_offset);

// The bytes of a field in Base64, unscrambled; empty for other text.
std::string DescrambleField(std::string_view text, uint32_t reply_offset);

}  // namespace zenmo_network::detail
