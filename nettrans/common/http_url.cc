#include "nettrans/common/http_url.h"

#include <algorithm>

#include "platform/base/numbers.h"

namespace zenmo_network::detail {
namespace {

constexpr std::string_view kHttp = "http://";
constexpr std::string_view kHttps = "https://";

// False when there is a scheme inside the text and none in front.
bool TakeScheme(std::string_view* url, bool* https) {
  *https = url->starts_with(kHttps);
  if (!*https && !url->starts_with(kHttp)) {
    return url->find(kHttp) == url->npos && url->find(kHttps) == url->npos;
  }
  url->remove_prefix((*https ? kHttps : kHttp).size());
  return true;
}

bool IsLetterOrDigit(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
}

// Of any scheme with its "://"; 0 for a text that begins otherwise.
size_t SchemeLength(std::string_view url) {
  const size_t length = std::ranges::find_if_not(url, IsLetterOrDigit) - url.begin();
  return length > 0 && url.substr(length).starts_with("://") ? length + 3 : 0;
}

}  // namespace

bool ParseHttpUrl(std::string_view url, std::string* host, uint16_t* http_port,
                  uint16_t* https_port) {
  bool https;
  if (!TakeScheme(&url, &https)) return false;
  url = url.substr(0, url.find('/'));

  // What stands before the last "@" is a login, never the host.
  const size_t at = url.rfind('@');
  if (at == 0) return false;
  if (at != url.npos) url.remove_prefix(at + 1);

  const size_t colon = url.find(':');
  unsigned port = 80;
  if (colon != url.npos && (!base::StringToUint(url.substr(colon + 1), &port) || port > 65535)) {
    return false;
  }
  if (url.empty() || colon == 0) return false;
  const bool is_https_port = https && colon != url.npos;
  *host = url.substr(0, colon);
  *http_port = static_cast<uint16_t>(is_https_port ? 0 : port);
  *https_port = static_cast<uint16_t>(is_https_port ? port : 0);
  return true;
}

bool ParseHttpUrlParts(std::string_view url, std::string* path, std::string* scheme) {
  bool https;
  if (!TakeScheme(&url, &https)) return false;
  const size_t slash = url.find('/');
  if (slash == 0) return false;
  *path = slash == url.npos ? "/" : url.substr(slash);
  if (scheme) *scheme = https ? "https" : "http";
  return true;
}

bool SplitHttpUrl(std::string_view url, std::string* path, std::string* host) {
  if (!url.starts_with(kHttp) || !ParseHttpUrlParts(url, path, nullptr)) return false;
  path->resize(std::min(path->find('#'), path->size()));  // a server never gets the fragment
  url.remove_prefix(kHttp.size());
  url = url.substr(0, url.find('/'));
  if (const size_t at = url.rfind('@'); at != url.npos) url.remove_prefix(at + 1);
  *host = url;
  return !host->empty();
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
  const size_t at = url.substr(0, url.find('/', authority)).rfind('@');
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
