// What is particular to the attempts that the engine sends by HTTP.
#pragma once

#include "nettrans/commands/command_package.h"
#include "nettrans/commands/command_planner.h"
#include "nettrans/own_http/http_client.h"

namespace zenmo_network::detail {

// The engine calls it with its lock held, but for WaitForCallbacks.
class HttpAttempts {
 public:
  // None is owned.
  HttpAttempts(HttpClient* client, const CommandPlanner* planner, Servers* servers)
      : client_(client), planner_(planner), servers_(servers) {}

  // The package's attempt, to its destServer. False when the client refuses it.
  bool Send(CommandPackage* package) const;

  // That the attempts pass, if there is one. It looks names up itself.
  std::optional<ProxySettings> proxy() const { return planner_->proxies().ForOwnClient(); }

  // Tells the server list how the attempt's server did for a URL request.
  void ReportUrlHostResult(const CommandPackage& package, bool success) const;

  // Lets the attempt go on at the answer's location. False for one redirect too many,
  // and for a location that would forge lines.
  static bool FollowRedirect(CommandPackage* package, const RecvPackage& answer);

  void WaitForCallbacks() const { client_->WaitForCallbacks(); }

 private:
  HttpClient* const client_;
  const CommandPlanner* const planner_;
  Servers* const servers_;
};

}  // namespace zenmo_network::detail
