#include "nettrans/commands/http_attempts.h"

#include "nettrans/common/http_url.h"

namespace zenmo_network::detail {
namespace {

constexpr int kMostRedirects = 20;

bool HaveSameServer(const std::string& one, const std::string& other) {
  std::string host[2];
  uint16_t port[2];
  uint16_t https_port;
  return ParseHttpUrl(one, &host[0], &port[0], &https_port) &&
         ParseHttpUrl(other, &host[1], &port[1], &https_port) && host[0] == host[1] &&
         port[0] == port[1];
}

}  // namespace

bool HttpAttempts::Send(CommandPackage* package) const {
  const HttpContent& content = package->http;
  OutgoingRequest request{
      .send_type = package->attempt.sendType,
      .destination = package->destServer,
      .proxy = planner_->HttpProxyFor(package->attempt.sendType),
      .reuse_key = content.sessionID,
      .caller = {.serial = package->serial, .receiver = package->observer},
      .headers = content.headers,
      .parameters = content.parameters,
      .body = package->data,
      .upload = content.upload,
  };
  package->tickets.push_back(request.caller.ticket);
  if (package->probe) {
    request.proxy = package->probe->proxy;
    request.host_name = package->probe->host;
  }
  return content.url.empty() ? client_->Post(request)
                             : client_->PostUrl(content.url, std::move(request));
}

void HttpAttempts::ReportUrlHostResult(const CommandPackage& package, bool success) const {
  // After a redirect the attempt's host is a URL, perhaps with a password, and no listed server.
  if (package.probe || package.http.redirects > 0) return;
  const CommandAttempt& attempt = package.attempt;
  servers_->SetUrlHostResult({attempt.host, attempt.headerHost, 0, attempt.port, 0}, success);
}

bool HttpAttempts::FollowRedirect(CommandPackage* package, const RecvPackage& answer) {
  HttpContent& content = package->http;
  if (++content.redirects > kMostRedirects || HasLineBreak(answer.location)) return false;
  const std::string url = JoinUrl(content.url, answer.location);
  if (HaveSameServer(content.url, url)) {
    content.sessionID = answer.sessionID;
  } else {
    content.sessionID = 0;
    package->destServer = {};
    package->hostName.clear();
  }
  // The next server must not learn a password that was meant for this one.
  content.headers.emplace_back("Referer", WithoutLogin(content.url));
  content.url = url;
  content.parameters.clear();
  content.upload.reset();
  package->attempt.host = url;
  package->attempt.port = 0;
  package->attempt.state = CommandAttempt::kResolving;
  return true;
}

}  // namespace zenmo_network::detail
