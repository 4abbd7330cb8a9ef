#include "playcore/sources/protocols/stream_url.h"

#include <cctype>
#include <utility>

#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace playcore {
namespace {

// What stands before the first separator, and behind it if there is one.
std::pair<std::string_view, std::optional<std::string_view>> Cut(std::string_view text,
                                                                 std::string_view separator) {
  const size_t at = text.find(separator);
  if (at == text.npos) return {text, std::nullopt};
  return {text.substr(0, at), text.substr(at + separator.size())};
}

bool BeginsWithEscape(std::string_view text) {
  return text.size() >= 3 && text[0] == '%' && std::isxdigit(static_cast<uint8_t>(text[1])) &&
         std::isxdigit(static_cast<uint8_t>(text[2]));
}

// `stays` sees the text from the byte in question on.
std::string Escape(std::string_view text, bool (*stays)(std::string_view rest)) {
  std::string escaped;
  for (; !text.empty(); text.remove_prefix(1)) {
    escaped += stays(text) ? std::string(1, text[0]) : '%' + base::HexEncode(text.data(), 1);
  }
  return escaped;
}

}  // namespace

std::optional<ParsedUrl> ParseUrl(std::string_view text) {
  const auto [scheme, rest] = Cut(text, "://");
  if (!rest) return std::nullopt;
  ParsedUrl url;
  url.scheme = scheme;
  url.protocol = GetSchemeId(scheme);
  const std::string_view authority = Cut(*rest, "/").first;
  url.path = rest->substr(authority.size());

  const auto [login, behind_login] = Cut(authority, "@");
  if (behind_login) {
    const auto [user, password] = Cut(login, ":");
    url.user = PercentDecode(user);
    if (password) url.password = PercentDecode(*password);
  }
  url.host_and_port = behind_login.value_or(authority);
  const auto [host, port] = Cut(url.host_and_port, ":");
  url.host = host;
  if (port) base::StringToInt(*port, &url.port);
  return url;
}

Protocol GetSchemeId(std::string_view scheme) {
  constexpr std::pair<std::string_view, Protocol> kSchemes[] = {
      {"mmst", Protocol::kMmsOverTcp}, {"mmsh", Protocol::kMmsOverHttp}, {"http", Protocol::kHttp},
      {"rtsp", Protocol::kRtsp},       {"ftp", Protocol::kFtp},          {"mms", Protocol::kMms},
  };
  for (const auto& [name, protocol] : kSchemes) {
    if (base::EqualsIgnoreCase(scheme, name)) return protocol;
  }
  return Protocol::kNone;
}

bool IsUrlCharacter(char c) {
  constexpr std::string_view kSigns = "!#$%&*+,-./:;=?@_~";
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
         kSigns.find(c) != kSigns.npos;
}

std::string EscapeUrl(std::wstring_view url) {
  return Escape(base::WideToUTF8(url), [](std::string_view rest) {
    return rest[0] == '%' ? BeginsWithEscape(rest) : rest[0] != '#' && IsUrlCharacter(rest[0]);
  });
}

std::string EscapeRequestUri(std::string_view uri) {
  return Escape(uri, [](std::string_view rest) { return IsUrlCharacter(rest[0]); });
}

std::string PercentDecode(std::string_view text) {
  std::string decoded;
  while (!text.empty()) {
    int byte = text[0];
    const bool is_escape = BeginsWithEscape(text);
    if (is_escape) base::HexStringToInt(text.substr(1, 2), &byte);
    decoded += static_cast<char>(byte);
    text.remove_prefix(is_escape ? 3 : 1);
  }
  return decoded;
}

}  // namespace playcore
