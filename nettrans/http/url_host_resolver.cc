#include "nettrans/http/url_host_resolver.h"

namespace nettrans_http {
namespace {

using zenmo_network::ServerEntry;
using zenmo_network::ServerItemInfo;

// The host of a URL, with the port of its scheme.
ServerItemInfo ServerOf(const GURL& url) {
  const bool https = url.SchemeIs("https");
  ServerItemInfo server{url.host(), url.host()};
  (https ? server.httpsPort : server.httpPort) = static_cast<uint16_t>(url.EffectiveIntPort());
  return server;
}

}  // namespace

std::deque<AckHttpAttempt> UrlHostResolver::BuildAttempts(const AckHttpRequest& request) const {
  std::shared_ptr<const std::string> post_body;
  if (request.method == kMethodPost) post_body = std::make_shared<std::string>(request.body);

  std::deque<AckHttpAttempt> attempts;
  for (const ServerEntry& answer :
       servers_->ResolveUrl(request.url, !request.proxy.host_and_port.empty())) {
    AckHttpAttempt attempt{.request_id = request.request_id,
                           .host_name = answer.headerHost,
                           .url = request.url.WithHost(answer.host),
                           .headers = request.headers,
                           .post_body = post_body,
                           .proxy = request.proxy};
    if (attempt.url.HostIsIPAddress() && !answer.headerHost.empty()) {
      attempt.headers["Host"] = answer.headerHost;
    }
    attempts.push_back(std::move(attempt));
  }
  return attempts;
}

void UrlHostResolver::ReportAttempt(const AckHttpAttempt& attempt, bool success) const {
  if (!attempt.url.SchemeIsHTTPOrHTTPS()) return;
  ServerItemInfo server = ServerOf(attempt.url);
  const auto host_header = attempt.headers.find("Host");
  if (host_header != attempt.headers.end()) server.headerHost = host_header->second;
  if (!server.headerHost.empty()) servers_->SetUrlHostResult(server, success);
}

}  // namespace nettrans_http
