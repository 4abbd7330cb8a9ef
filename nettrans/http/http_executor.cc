#include "nettrans/http/http_executor.h"

#include <utility>

#include "nettrans/common/attempt_outcome.h"
#include "nettrans/common/core_log.h"

namespace nettrans_http {
namespace {

using Quality = zenmo_network::NetQualityStatData;

Quality::ResultClass Classify(net::Error error, int status, bool response_started) {
  if (error == net::ERR_NAME_NOT_RESOLVED) return Quality::kNameNotResolved;
  if (error == net::ERR_TIMED_OUT) {
    return response_started ? Quality::kResponseStalled : Quality::kNoResponse;
  }
  return error == net::OK && IsSuccessOrRedirect(status) ? Quality::kSuccess
                                                         : Quality::kOtherFailure;
}

}  // namespace

UrlRequestRunner::UrlRequestRunner(net::URLRequestContext* context, const AckHttpAttempt& attempt)
    : delegate_(attempt), request_(context->CreateRequest(attempt.url, &delegate_)) {
  request_->set_upload(attempt.post_body);
  request_->set_proxy(attempt.proxy);
  net::HttpRequestHeaders headers;
  for (const auto& [name, value] : attempt.headers) headers.SetHeader(name, value);
  request_->SetExtraRequestHeaders(std::move(headers));
}

void UrlNotifyDelegate::OnBeforeNetworkStart(net::URLRequest* request) {
  CORE_LOG(INFO) << "OnBeforeNetworkStart";
  if (attempt_.timeout <= base::TimeDelta()) return;
  StartTimer(request);
  CORE_LOG(INFO) << "Timer Start for " << attempt_.timeout.InMicroseconds();
}

void UrlNotifyDelegate::OnReceivedRedirect(net::URLRequest* request) {
  CORE_LOG(INFO) << "OnReceivedRedirect " << request->extra_request_headers().ToString();
}

// Nobody answers a challenge: the timer ends the attempt.
void UrlNotifyDelegate::OnAuthRequired(net::URLRequest*) { CORE_LOG(INFO) << "OnAuthRequired"; }

void UrlNotifyDelegate::OnSSLCertificateError(net::URLRequest* request) {
  CORE_LOG(INFO) << "OnSSLCertificateError";
  request->Cancel();
}

void UrlNotifyDelegate::OnResponseStarted(net::URLRequest* request) {
  CORE_LOG(INFO) << "OnResponseStarted";
  if (request->error() != net::OK) return OnResponseCompleted(request);
  response_started_ = true;
  const int bytes_read = request->Read(buffer_.get(), kReadSize);
  if (!request->is_io_pending()) OnReadCompleted(request, bytes_read);
}

void UrlNotifyDelegate::OnReadCompleted(net::URLRequest* request, int bytes_read) {
  CORE_LOG(INFO) << "OnReadCompleted";
  for (; bytes_read > 0; bytes_read = request->Read(buffer_.get(), kReadSize)) {
    TakeBytes(request, bytes_read);
    no_data_timer_.Reset();  // behind the receiver, whose time is no silence of the server
  }
  if (!request->is_io_pending()) OnResponseCompleted(request);
}

void UrlNotifyDelegate::TakeBytes(net::URLRequest* request, int count) {
  const net::HttpResponseInfo& response = request->response_info();
  if (attempt_.data_callback) {
    if (response.response_code / 100 != 2) return;
    attempt_.data_callback(static_cast<int32_t>(response.content_length), buffer_->data(), count,
                           attempt_.request_id);
  } else if (body_.size() + count <= kLargestBody) {
    body_.insert(body_.end(), buffer_->data(), buffer_->data() + count);
  } else {
    body_ = std::vector<uint8_t>();
    request->CancelWithError(net::ERR_FAILED);
  }
}

void UrlNotifyDelegate::StartTimer(net::URLRequest* request) {
  no_data_timer_.StartOnce(FROM_HERE, attempt_.timeout, [this, request] { OnTimeout(request); });
}

void UrlNotifyDelegate::OnTimeout(net::URLRequest* request) {
  const int64_t sent = request->GetUploadProgress();
  if (sent != std::exchange(sent_, sent)) return StartTimer(request);
  CORE_LOG(INFO) << "OnTimeout url = " << request->url().spec();
  CORE_LOG(INFO) << "OnTimeout didn't recv data more than " << attempt_.timeout.InMilliseconds()
                 << " milliseconds";
  request->CancelWithError(net::ERR_TIMED_OUT);
  OnResponseCompleted(request);
}

void UrlNotifyDelegate::OnResponseCompleted(net::URLRequest* request) {
  if (std::exchange(completed_, true)) return;  // a request that timed out still notifies
  no_data_timer_.Stop();
  CORE_LOG(INFO) << "OnResponseCompleted " << request->url().spec();
  const int status = request->error() == net::OK ? request->response_info().response_code : 0;
  attempt_.completion({attempt_.request_id, request->error(), status, std::move(body_)},
                      FillQualityStats(*request, status));
}

Quality UrlNotifyDelegate::FillQualityStats(const net::URLRequest& request, int status) const {
  const net::HttpResponseInfo& response = request.response_info();
  Quality quality{.host = attempt_.host_name,
                  .remoteAddress = response.socket_address,
                  .startTime = response.request_time.ToInternalValue()};
  if (attempt_.url.SchemeIs("http")) quality.scheme = Quality::kHttp;
  if (attempt_.url.SchemeIs("https")) quality.scheme = Quality::kHttps;
  SetOutcome(Classify(request.error(), status, response_started_), request.error(), status,
             response.response_time - response.request_time, &quality);
  return quality;
}

}  // namespace nettrans_http
