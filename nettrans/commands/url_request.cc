#include "nettrans/commands/url_request.h"

#include "nettrans/common/http_url.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

constexpr int kMostRedirects = 20;

// What the caller meant for the host that it named.
bool IsForOneHost(const std::string& header) {
  const std::string name = base::ToLowerASCII(header);
  return name == "authorization" || name == "cookie" || name == "host";
}

}  // namespace

UrlRequest::Redirect UrlRequest::FollowRedirect(const RecvPackage& answer) {
  if (++content.redirects > kMostRedirects || HasLineBreak(answer.location)) return kRefused;
  const std::string url = JoinUrl(content.url, answer.location);
  const GURL from = ParseHttpUrl(content.url);
  const GURL to = ParseHttpUrl(url);
  const bool stays = to.host() == from.host() && to.EffectiveIntPort() == from.EffectiveIntPort();
  content.sessionID = stays ? answer.sessionID : 0;
  if (!stays) {
    std::erase_if(content.headers, [](const auto& header) { return IsForOneHost(header.first); });
  }
  // The next server must not learn a password that was meant for this one.
  content.headers.emplace_back("Referer", WithoutLogin(content.url));
  content.url = url;
  content.port = static_cast<uint16_t>(to.EffectiveIntPort());
  content.parameters.clear();
  content.upload.reset();
  return stays ? kWithinServer : kToOtherServer;
}

}  // namespace zenmo_network::detail
