// The URL request stack: runs each request at the servers of its host, one after the
// other, until one answers with 2xx. The first failure in its life is followed by a try
// without the User-Agent.
#pragma once

#include <deque>
#include <map>
#include <memory>

#include "nettrans/common/attempt_outcome.h"
#include "nettrans/http/http_executor.h"
#include "nettrans/http/url_host_resolver.h"
#include "nettrans/http/user_agent_policy.h"
#include "platform/base/thread.h"

namespace nettrans_http {

// Initialize and Finalize belong to the owner; the rest may come from any thread. All
// callbacks run on "HttpControllerThread", without a lock.
class AckHttpController {
 public:
  explicit AckHttpController(zenmo_network::detail::Servers* servers) : resolver_(servers) {}
  ~AckHttpController() { Finalize(); }

  // Once. False when the thread can't start.
  bool Initialize();
  // Drops all requests without ending them, and joins the thread.
  void Finalize();

  // After true the request ends once, and never inside this call: with the outcome of
  // its last attempt, or with ERR_UNEXPECTED when there is none to make.
  bool StartRequest(AckHttpRequest request);
  // Ends it with ERR_ABORTED. An id that isn't running is ignored.
  void StopRequest(uint64_t request_id);

  void SetObserver(IHttpQualityObserver* observer) { observer_.Set(observer); }
  void SetRegistryStore(IRegistryStore* store) { policy_.SetStore(store); }

 private:
  struct RunningRequest {
    AckHttpRequest request;
    std::deque<AckHttpAttempt> attempts;       // the first is the current one
    std::unique_ptr<UrlRequestRunner> runner;  // null between two attempts
    bool without_user_agent = false;           // of the current attempt
    bool has_delivered = false;
    bool stopped = false;
  };

  // On the thread.
  void BeginRequest(AckHttpRequest request);
  void StartAttempt(uint64_t request_id);
  void HttpRequestCallback(AckHttpResponse response,
                           const zenmo_network::NetQualityStatData& quality);
  bool ChooseNextAttempt(RunningRequest* running);
  void Finish(const AckHttpResponse& response);
  void ShutdownOnThread();

  const UrlHostResolver resolver_;
  UserAgentPolicy policy_;
  QualityObserverSlot observer_;

  // The thread's own.
  std::unique_ptr<net::URLRequestContext> context_;  // null after the shutdown
  std::map<uint64_t, RunningRequest> running_;

  base::Thread thread_{"HttpControllerThread"};
  scoped_refptr<base::SequencedTaskRunner> task_runner_;
};

}  // namespace nettrans_http
