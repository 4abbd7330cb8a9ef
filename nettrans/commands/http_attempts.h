// What is particular to the attempts that the engine sends by HTTP.
#pragma once

#include "nettrans/ack/servers.h"
#include "nettrans/commands/command_package.h"
#include "nettrans/own_http/http_client.h"
#include "nettrans/proxy/proxy_route.h"

namespace zenmo_network::detail {

// The engine calls it with its lock held, but for WaitForCallbacks.
class HttpAttempts {
 public:
  // None is owned.
  HttpAttempts(HttpClient* client, ProxyRoute* proxies, Servers* servers)
      : client_(client), proxies_(proxies), servers_(servers) {}

  ProxyRoute& proxies() const { return *proxies_; }

  // Tells the package which proxy its attempt passes, if any: that looks names up itself. False
  // while the proxy's own name is looked up.
  bool ChooseProxy(CommandPackage* package) const;
  // The package's attempt, to its destServer. False when the client refuses it.
  bool Send(CommandPackage* package) const;

  // Tells the server list how the attempt's server did for a URL request.
  void ReportUrlHostResult(const CommandPackage& package, bool success) const;

  // Lets the attempt go on at the answer's location. False for one redirect too many,
  // and for a location that would forge lines.
  static bool FollowRedirect(CommandPackage* package, const RecvPackage& answer);

  void WaitForCallbacks() const { client_->WaitForCallbacks(); }

 private:
  HttpClient* const client_;
  ProxyRoute* const proxies_;
  Servers* const servers_;
};

}  // namespace zenmo_network::detail
