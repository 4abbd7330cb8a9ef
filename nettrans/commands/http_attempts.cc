#include "nettrans/commands/http_attempts.h"

#include "nettrans/common/http_url.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

constexpr int kMostRedirects = 20;

std::string WithPort(const std::string& host, uint16_t port) {
  return port == 80 || port == 0 ? host : host + ':' + std::to_string(port);
}

// Whom the request is for. A proxy goes to the server of that name; a server that is asked
// directly chooses its site by it.
std::string HostNameOf(const CommandPackage& package, bool through_proxy) {
  const CommandAttempt& attempt = package.attempt;
  if (package.probe) return package.probe->host;
  if (through_proxy && package.destServer.ip == 0) return WithPort(attempt.host, attempt.port);
  return package.destIsServer ? "" : WithPort(attempt.headerHost, package.http.port);
}

// What the caller meant for the host that it named.
bool IsForOneHost(const std::string& header) {
  const std::string name = base::ToLowerASCII(header);
  return name == "authorization" || name == "cookie" || name == "host";
}

}  // namespace

bool HttpAttempts::Send(CommandPackage* package) const {
  const HttpContent& content = package->http;
  OutgoingRequest request{
      .send_type = package->attempt.sendType,
      .destination = package->destServer,
      .proxy = package->probe ? package->probe->proxy : planner_->proxies().ForOwnClient(),
      .reuse_key = content.sessionID,
      .caller = {.serial = package->serial, .receiver = package->observer},
      .headers = content.headers,
      .parameters = content.parameters,
      .body = package->data,
      .upload = content.upload,
  };
  request.host_name = HostNameOf(*package, request.proxy.has_value());
  package->tickets.push_back(request.caller.ticket);
  return content.url.empty() ? client_->Post(request)
                             : client_->PostUrl(content.url, std::move(request));
}

void HttpAttempts::ReportUrlHostResult(const CommandPackage& package, bool success) const {
  // After a redirect the attempt's host is no listed server.
  if (package.probe || package.http.redirects > 0) return;
  const CommandAttempt& attempt = package.attempt;
  servers_->SetUrlHostResult({attempt.host, attempt.headerHost, 0, attempt.port, 0}, success);
}

bool HttpAttempts::FollowRedirect(CommandPackage* package, const RecvPackage& answer) {
  HttpContent& content = package->http;
  if (++content.redirects > kMostRedirects || HasLineBreak(answer.location)) return false;
  const std::string url = JoinUrl(content.url, answer.location);
  const GURL from = ParseHttpUrl(content.url);
  const GURL to = ParseHttpUrl(url);
  if (to.host() == from.host() && to.EffectiveIntPort() == from.EffectiveIntPort()) {
    content.sessionID = answer.sessionID;
  } else {
    content.sessionID = 0;
    content.port = static_cast<uint16_t>(to.EffectiveIntPort());
    std::erase_if(content.headers, [](const auto& header) { return IsForOneHost(header.first); });
    package->attempt.host = package->attempt.headerHost = to.host();
    package->attempt.port = content.port;
    package->destServer = {0, content.port};
    package->hostName.clear();
  }
  // The next server must not learn a password that was meant for this one.
  content.headers.emplace_back("Referer", WithoutLogin(content.url));
  content.url = url;
  content.parameters.clear();
  content.upload.reset();
  package->attempt.state = CommandAttempt::kResolving;
  return true;
}

}  // namespace zenmo_network::detail
