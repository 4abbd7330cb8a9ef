// Keeps the server lists current: asks the configuration service at the start and then
// at the interval that the service names.
//
// A cycle tries one candidate after the other until one answers with status 200: the
// server that did so last, those of the lists, and those of the settings. When none does,
// one more cycle follows after three minutes.
#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <string>

#include "nettrans/ack/servers_cache.h"
#include "nettrans/include/network_callbacks.h"
#include "platform/base/thread.h"
#include "platform/base/timer.h"

namespace zenmo_network::detail {

// Start and Stop belong to the owner, Init may come at any time. The work is done on the
// thread "ackUpdateThread".
class ServersRequester {
 public:
  // Like INetwork::NonblockingCUrlPostData. The completion may run on any thread, at any
  // later time, or never.
  using PostFunction =
      std::function<zenmo::NetworkError(const std::string& url, const HttpPairs& headers,
                                        const std::string& body, HttpCompletion completion)>;

  // Hands all that it learns to `servers`, which owns it. The settings APP_SECRET,
  // CONFIGURATION_HOST and FALLBACK_SERVERS are read now.
  ServersRequester(Servers* servers, uint32_t client_version, const std::string& machine_id);
  ~ServersRequester() { Stop(); }

  // Loads what is cached.
  void Init(const base::FilePath& folder) { cache_.Init(folder); }
  void Start(PostFunction post);
  // Begins an update now, since the network has come or changed, and soon tries again: name
  // servers and routes may come a little later. Between start and stop.
  void UpdateSoon();
  // Doesn't wait for a request under way; its reply is dropped.
  void Stop();

  // For tests, before the start.
  void set_retry_delay(base::TimeDelta delay) { retry_delay_ = delay; }

 private:
  // The functions from here on run on the thread.
  void DoStart(int32_t seconds);
  void BuildUpdateRequest();
  std::deque<ServerItemInfo> ListCandidates(const ServiceLists& services) const;
  void SendRequesterJson();
  HttpCompletion MakeCompletion(const ServerItemInfo& server);
  void OnSafeGetServersInfo(const ServerItemInfo& server, bool answered, std::string body);
  bool OnUpdateResponse(std::string body);
  void EndExhaustedCycle();
  void NotifyServers(const std::string& url);

  Servers* const servers_;
  ServersCache cache_;
  const UpdateClient client_;
  const std::vector<ServerItemInfo> built_in_candidates_;
  base::TimeDelta retry_delay_ = base::TimeDelta::FromMinutes(3);
  PostFunction post_;
  std::atomic<bool> stopping_{false};

  ServerItemInfo current_server_;          // that answered last
  std::deque<ServerItemInfo> candidates_;  // that the newest cycle hasn't tried yet
  std::string request_body_;
  int32_t timer_interval_ = 0;
  base::Timer update_timer_;
  base::Timer retry_timer_;
  base::TimeDelta next_retry_;  // at most retry_delay_
  base::Thread thread_{"ackUpdateThread"};
};

}  // namespace zenmo_network::detail
