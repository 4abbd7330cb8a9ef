#include "nettrans/common/http_url.h"

#include <algorithm>

#include "platform/base/numbers.h"

namespace zenmo_network::detail {
namespace {

bool IsLetterOrDigit(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
}

// Of any scheme with its "://"; 0 for a text that begins otherwise.
size_t SchemeLength(std::string_view url) {
  const size_t length = std::ranges::find_if_not(url, IsLetterOrDigit) - url.begin();
  return length > 0 && url.substr(length).starts_with("://") ? length + 3 : 0;
}

}  // namespace

GURL ParseHttpUrl(std::string_view url) {
  const size_t scheme = SchemeLength(url);
  if (url.substr(scheme).starts_with('/')) return GURL();
  // First: a password may hold an "@", too.
  const GURL parsed((scheme > 0 ? "" : "http://") + WithoutLogin(url));
  return parsed.SchemeIsHTTPOrHTTPS() ? parsed : GURL();
}

std::string JoinUrl(std::string_view url, std::string_view location) {
  std::string rest(location);
  if (SchemeLength(location) > 0) return rest;
  const size_t authority = SchemeLength(url);
  if (location.starts_with("//")) return std::string(url.substr(0, authority)) + rest.substr(2);

  url = url.substr(0, url.find('?'));  // a slash in the query is none of the path
  const size_t path = std::min(url.find('/', authority), url.size());
  url = url.substr(0, url.find('#', path));
  if (location.starts_with('/')) return std::string(url.substr(0, path)) + rest;
  if (location.starts_with('?') && path < url.size()) return std::string(url) + rest;
  return std::string(path < url.size() ? url.substr(0, url.rfind('/')) : url) + "/" + rest;
}

std::string WithoutLogin(std::string_view url) {
  const size_t authority = SchemeLength(url);
  const size_t at = url.substr(0, url.find_first_of("/?#", authority)).rfind('@');
  if (at == url.npos) return std::string(url);
  return std::string(url.substr(0, authority)).append(url.substr(at + 1));
}

std::string UrlEncode(std::string_view text) {
  std::string encoded;
  for (char c : text) {
    if (c == ' ') {
      encoded += '+';
    } else if (IsLetterOrDigit(c)) {
      encoded += c;
    } else {
      encoded += '%' + base::HexEncode(&c, 1);
    }
  }
  return encoded;
}

std::string JoinFields(const HttpPairs& fields) {
  std::string text;
  for (const auto& [name, value] : fields) text += (text.empty() ? "" : "&") + name + '=' + value;
  return text;
}

bool HasLineBreak(std::string_view text) { return text.find_first_of("\r\n") != text.npos; }

bool HasLineBreak(const HttpPairs& pairs) {
  return std::ranges::any_of(pairs, [](const auto& pair) {
    return HasLineBreak(pair.first) || HasLineBreak(pair.second);
  });
}

}  // namespace zenmo_network::detail
