#include "platform/net/gurl.h"

#include <arpa/inet.h>

#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "platform/net/curl.h"

namespace {

// Empty when the URL hasn't got it.
std::string GetPart(const curl::Url& url, CURLUPart part) {
  char* text = nullptr;
  curl_url_get(url.get(), part, &text, CURLU_NO_DEFAULT_PORT);
  const curl::Text owned(text);
  return text ? text : "";
}

}  // namespace

GURL::GURL(std::string_view text) {
  const curl::Url url(curl_url());
  if (!url || curl_url_set(url.get(), CURLUPART_URL, curl::EscapeUrl(text).c_str(),
                           CURLU_NON_SUPPORT_SCHEME) != CURLUE_OK) {
    return;
  }
  scheme_ = base::ToLowerASCII(GetPart(url, CURLUPART_SCHEME));
  host_ = base::ToLowerASCII(GetPart(url, CURLUPART_HOST));
  if (!base::StringToInt(GetPart(url, CURLUPART_PORT), &port_)) port_ = -1;
  path_ = GetPart(url, CURLUPART_PATH);
  const std::string query = GetPart(url, CURLUPART_QUERY);
  if (!query.empty()) path_ += '?' + query;
}

std::string GURL::spec() const {
  if (!is_valid()) return {};
  return scheme_ + "://" + host_ + (port_ > 0 ? ':' + std::to_string(port_) : "") + path_;
}

bool GURL::HostIsIPAddress() const {
  in_addr address;
  return host_.starts_with('[') || inet_pton(AF_INET, host_.c_str(), &address) == 1;
}

int GURL::EffectiveIntPort() const {
  if (port_ > 0) return port_;
  return SchemeIs("http") ? 80 : SchemeIs("https") ? 443 : -1;
}

GURL GURL::WithHost(std::string_view host) const {
  if (host.empty()) return {};
  GURL other = *this;
  other.host_ = host;
  return GURL(other.spec());
}
