#include "platform/net/http_request_headers.h"

#include "platform/base/strings.h"

namespace net {

void HttpRequestHeaders::SetHeader(const std::string& name, const std::string& value) {
  for (Header& header : headers_) {
    if (base::EqualsIgnoreCase(header.first, name)) {
      header.second = value;
      return;
    }
  }
  headers_.emplace_back(name, value);
}

std::string HttpRequestHeaders::GetHeader(std::string_view name) const {
  for (const Header& header : headers_) {
    if (base::EqualsIgnoreCase(header.first, name)) return header.second;
  }
  return {};
}

std::string HttpRequestHeaders::ToString() const {
  std::string names;
  for (const Header& header : headers_) names += (names.empty() ? "" : ", ") + header.first;
  return names;
}

}  // namespace net
