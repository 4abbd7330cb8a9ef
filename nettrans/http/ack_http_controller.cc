#include "nettrans/http/ack_http_controller.h"

#include "nettrans/common/core_log.h"
#include "platform/base/delete_soon.h"

namespace nettrans_http {

bool AckHttpController::Initialize() {
  if (!thread_.StartWithOptions({base::MessageLoop::TYPE_IO})) return false;
  task_runner_ = thread_.task_runner();
  return task_runner_->PostTask(FROM_HERE,
                                [this] { context_ = std::make_unique<net::URLRequestContext>(); });
}

void AckHttpController::Finalize() {
  if (task_runner_) task_runner_->PostTask(FROM_HERE, [this] { ShutdownOnThread(); });
  thread_.Stop();
}

void AckHttpController::ShutdownOnThread() {
  running_.clear();
  // Runners that wait to be deleted have closed their transfers and need it no more.
  context_.reset();
}

bool AckHttpController::StartRequest(AckHttpRequest request) {
  const auto posted = std::make_shared<AckHttpRequest>(std::move(request));
  return task_runner_ &&
         task_runner_->PostTask(FROM_HERE, [this, posted] { BeginRequest(std::move(*posted)); });
}

void AckHttpController::StopRequest(uint64_t request_id) {
  if (!task_runner_) return;
  const auto stop = [this, request_id] {
    const auto found = running_.find(request_id);
    if (found == running_.end()) return;
    found->second.stopped = true;
    if (found->second.runner) found->second.runner->Cancel();
  };
  if (task_runner_->RunsTasksOnCurrentThread()) {
    stop();
  } else {
    task_runner_->PostTask(FROM_HERE, stop);
  }
}

void AckHttpController::BeginRequest(AckHttpRequest request) {
  if (!context_) return;
  const uint64_t id = request.request_id;
  std::deque<AckHttpAttempt> attempts = resolver_.BuildAttempts(request);
  running_[id] = {std::move(request), std::move(attempts)};
  StartAttempt(id);
}

void AckHttpController::StartAttempt(uint64_t request_id) {
  const auto found = running_.find(request_id);
  if (found == running_.end()) return;
  RunningRequest& running = found->second;
  if (running.stopped) return Finish({request_id, net::ERR_ABORTED});
  if (running.attempts.empty()) return Finish({request_id, net::ERR_UNEXPECTED});

  AckHttpAttempt& attempt = running.attempts.front();
  if (policy_.should_remove()) running.without_user_agent = true;
  if (running.without_user_agent) attempt.headers.erase("User-Agent");
  if (running.request.is_streaming()) {
    attempt.data_callback = [&running](auto... data) {
      running.has_delivered = true;
      running.request.data_callback(data...);
    };
  }
  attempt.completion = base::Bind(&AckHttpController::HttpRequestCallback, this);
  running.runner = std::make_unique<UrlRequestRunner>(context_.get(), attempt);
  running.runner->Start();
}

void AckHttpController::HttpRequestCallback(AckHttpResponse response,
                                            const zenmo_network::NetQualityStatData& quality) {
  RunningRequest& running = running_.at(response.request_id);
  base::DeleteSoon(FROM_HERE, std::move(running.runner));  // this call comes from it
  observer_.Tell(quality);
  const std::string url = running.attempts.front().url.spec();
  CORE_LOG(INFO) << "HttpRequestCallback Begin gurl = " << url;

  if (running.stopped) {  // perhaps after the attempt had its result
    response.result = net::ERR_ABORTED;
    response.status = 0;
  }
  if (response.result == net::ERR_ABORTED) return Finish(response);

  // The list knows of it before the caller, who may ask the same host again.
  const bool success = response.result == net::OK && response.status / 100 == 2;
  resolver_.ReportAttempt(running.attempts.front(), success);
  if (success) {
    if (running.without_user_agent) policy_.OnSuccessWithoutUserAgent();
    CORE_LOG(INFO) << "Status Code = " << response.status
                   << "HttpRequestCallbackFn Success gurl = " << url;
    return Finish(response);
  }

  CORE_LOG(INFO) << "Request part Failed, Status = " << response.status
                 << "HttpRequestCallbackFn End gurl = " << url;
  if (!ChooseNextAttempt(&running)) {
    CORE_LOG(INFO) << "Request All Failed, Status = " << response.status
                   << "HttpRequestCallbackFn gurl = " << url;
    return Finish(response);
  }
  CORE_LOG(INFO) << "Request New Try gurl = " << running.attempts.front().url.spec();
  task_runner_->PostTask(FROM_HERE, [this, id = response.request_id] { StartAttempt(id); });
}

bool AckHttpController::ChooseNextAttempt(RunningRequest* running) {
  // Another server would begin at the first byte again.
  if (running->has_delivered) return false;
  running->without_user_agent = !running->without_user_agent && policy_.TakeRetry();
  // The try without the User-Agent goes to the same server only when there is no other.
  if (running->attempts.size() > 1 || !running->without_user_agent) running->attempts.pop_front();
  return !running->attempts.empty();
}

void AckHttpController::Finish(const AckHttpResponse& response) {
  const auto ended = running_.extract(response.request_id);
  const AckHttpRequest& request = ended.mapped().request;
  if (request.is_streaming()) request.stream_done_callback(response.result, response.status);
  if (request.completion) request.completion(response);
}

}  // namespace nettrans_http
