// The addresses of network streams.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace playcore {

// What a scheme names, and which client is built.
enum class Protocol {
  kNone = 0,
  kMmsOverTcp = 1,
  kMmsOverHttp = 2,
  kHttp = 3,
  kRtsp = 4,
  kFtp = 5,
  kRealRtsp = 6,  // no scheme: a session with a Real server
  kMms = 7,       // RTSP with a Windows Media server
};

// scheme://user:password@host:port/path
struct ParsedUrl {
  int PortOr(int default_port) const { return port != 0 ? port : default_port; }
  // For whoever must not see the password: a proxy, a log.
  std::string WithoutLogin() const { return scheme + "://" + host_and_port + path; }

  std::string scheme;
  Protocol protocol = Protocol::kNone;
  std::optional<std::string> user;  // both percent-decoded
  std::optional<std::string> password;
  std::string host_and_port;  // as written
  std::string host;
  int port = 0;      // 0 when there is none
  std::string path;  // from its "/" on, with the query, still escaped; may be empty
};

// Nothing without "://". Each part ends at the first of its separators.
std::optional<ParsedUrl> ParseUrl(std::string_view text);
// In any case.
Protocol GetSchemeId(std::string_view scheme);

// What may stand in a request as it is.
bool IsUrlCharacter(char c);
// An address as a user writes it, in UTF-8 and escaped. Escapes that it has stay; "#" is
// a part of a name.
std::string EscapeUrl(std::wstring_view url);
// Escapes all but the URL characters.
std::string EscapeRequestUri(std::string_view uri);
// A "%" without two hexadecimal digits stays.
std::string PercentDecode(std::string_view text);

}  // namespace playcore
