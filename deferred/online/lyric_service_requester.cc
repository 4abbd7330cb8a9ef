#include "deferred/online/lyric_service_requester.h"

#include "deferred/online/network_response_helper.h"
#include "deferred/run_on.h"

namespace lyric::internal {

LyricServiceRequester::LyricServiceRequester(scoped_refptr<INetworkContext> network,
                                             base::WeakPtr<LyricConfigManager> config,
                                             scoped_refptr<base::SequencedTaskRunner> runner)
    : config_(std::move(config)), network_(std::move(network)), runner_(std::move(runner)) {}

bool LyricServiceRequester::Request(int request_id, const std::string& url,
                                    const std::string& query, const char* task_name, Reply reply) {
  if (url.empty() || !pending_.Add(request_id, std::move(reply))) return false;
  const bool sent = HttpGet(network_.get(), url + "?" + query,
                            base::Bind(&LyricServiceRequester::OnResponse,
                                       weak_factory_.GetWeakPtr(), request_id, task_name));
  if (!sent) pending_.Take(request_id);
  return sent;
}

void LyricServiceRequester::OnResponse(int request_id, const char* task_name, NetworkErrorType type,
                                       const std::string& body) {
  if (pending_.closed()) return;
  RunOn(runner_, task_name,
        base::Bind(&LyricServiceRequester::HandleReply, weak_factory_.GetWeakPtr(), request_id,
                   type, body));
}

void LyricServiceRequester::HandleReply(int request_id, NetworkErrorType type,
                                        const std::string& body) {
  if (const Reply reply = pending_.Take(request_id)) reply(type, body);
}

}  // namespace lyric::internal
