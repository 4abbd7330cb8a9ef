// The heads of the requests and answers that the own client writes.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "nettrans/include/network_callbacks.h"

namespace zenmo_network::detail {

// By the index that messages carry; the last one stands for any other version.
inline constexpr std::string_view kHttpVersions[] = {"HTTP/1.0", "HTTP/1.1", ""};

// In both, empty texts and negative lengths write no line. Serialize gives nothing
// for a version outside the table, and when a line break would forge lines.
struct HttpRequestHeader {
  enum Method { kGet = 1, kPost = 2, kConnect = 4 };

  // Pairs that name a field set it; the others become extra lines.
  void SetHeaders(const HttpPairs& pairs);
  std::optional<std::string> Serialize() const;

  Method method = kPost;
  std::string uri;
  int32_t version = 0;
  std::string connection;
  std::string proxy_connection;
  std::string content_type;
  int64_t content_length = 0;
  std::string host;
  std::string server_address;
  std::string proxy_authorization;
  HttpPairs extra_lines;
};

struct HttpResponseHeader {
  // "response-code", "response-text", "expires" and "content-length" set fields; the
  // other pairs become extra lines.
  void SetHeaders(const HttpPairs& pairs);
  std::optional<std::string> Serialize() const;

  int32_t version = 0;
  int32_t status = 200;
  std::string reason = "OK";
  int64_t content_length = -1;
  std::string content_type;
  std::string connection;
  int64_t expires = 0;  // a file time; 0 for none
  HttpPairs extra_lines;
};

// "Sun, 06 Nov 1994 08:49:37 GMT" for a file time: 100 ns units since 1601.
std::string FormatHttpDate(int64_t file_time);

}  // namespace zenmo_network::detail
