#include "nettrans/proxy/system_proxy.h"

#include <cstdlib>
#include <string_view>

#include "platform/base/encodings.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

constexpr std::string_view kHttpEntry = "http=";
constexpr int kDefaultPort = 80;

// Without scheme, login and path. Empty for another scheme than HTTP.
std::string_view HostAndPortOf(std::string_view url) {
  if (const size_t end = url.find("://"); end != url.npos) {
    if (!base::EqualsIgnoreCase(base::TrimWhitespace(url.substr(0, end)), "http")) return {};
    url.remove_prefix(end + 3);
  }
  url = url.substr(0, url.find('/'));
  if (const size_t at = url.rfind('@'); at != url.npos) url.remove_prefix(at + 1);
  return url;
}

}  // namespace

bool ReadSystemProxy(TProxy* proxy) {
  proxy->host.clear();
  proxy->port = 0;
  const char* variable = getenv("http_proxy");
  std::string_view text = HostAndPortOf(variable ? variable : "");
  if (text.empty()) return false;
  if (const size_t entry = text.find(kHttpEntry); entry != text.npos) {
    text.remove_prefix(entry + kHttpEntry.size());
  }

  const size_t colon = text.find(':');
  int number = kDefaultPort;
  if (colon != text.npos) {
    const std::string_view rest = text.substr(colon + 1);
    base::StringToInt(rest.substr(0, rest.find(' ')), &number);  // the leading digits count
  }
  if (number == 0) return false;
  proxy->host = base::UTF8ToWide(base::TrimString(text.substr(0, colon), " \t\r\n"));
  proxy->port = number;
  return true;
}

}  // namespace zenmo_network::detail
