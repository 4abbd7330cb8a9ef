#include "nettrans/http_url.h"

#include "platform/base/numbers.h"

namespace zenmo_network::detail {
namespace {

// False when the scheme stands inside the text.
bool TakeScheme(std::string_view scheme, std::string_view* url, bool* found) {
  const size_t position = url->find(scheme);
  *found = position == 0;
  if (*found) url->remove_prefix(scheme.size());
  return *found || position == url->npos;
}

}  // namespace

bool ParseHttpUrl(std::string_view url, std::string* host, uint16_t* http_port,
                  uint16_t* https_port) {
  bool http = false;
  bool https = false;
  if (!TakeScheme("http://", &url, &http)) return false;
  if (!http && !TakeScheme("https://", &url, &https)) return false;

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

}  // namespace zenmo_network::detail
