// Runs one attempt as a URL request. All of it belongs to the thread of the context.
#pragma once

#include <memory>
#include <vector>

#include "nettrans/http/ack_http_request.h"
#include "platform/base/timer.h"
#include "platform/net/url_request_context.h"

namespace nettrans_http {

// Reads the response, ends the attempt when nothing has moved for a while, and calls its
// completion once.
class UrlNotifyDelegate final : public net::URLRequest::Delegate {
 public:
  explicit UrlNotifyDelegate(AckHttpAttempt attempt) : attempt_(std::move(attempt)) {}

  void OnBeforeNetworkStart(net::URLRequest* request) override;
  void OnReceivedRedirect(net::URLRequest* request) override;
  void OnAuthRequired(net::URLRequest* request) override;
  void OnSSLCertificateError(net::URLRequest* request) override;
  void OnResponseStarted(net::URLRequest* request) override;
  void OnReadCompleted(net::URLRequest* request, int bytes_read) override;

 private:
  static constexpr int kReadSize = 1024;

  void TakeBytes(net::URLRequest* request, int count);
  void StartTimer(net::URLRequest* request);
  void OnTimeout(net::URLRequest* request);
  void OnResponseCompleted(net::URLRequest* request);
  zenmo_network::NetQualityStatData FillQualityStats(const net::URLRequest& request,
                                                     int status) const;

  const AckHttpAttempt attempt_;
  base::Timer no_data_timer_;
  const scoped_refptr<net::IOBuffer> buffer_ = new net::IOBuffer(kReadSize);
  int64_t sent_ = 0;  // of the upload, when that timer last looked
  std::vector<uint8_t> body_;
  bool response_started_ = false;
  bool completed_ = false;
};

// An attempt under way. Destroying it ends the attempt without its completion, so a
// callback of the attempt doesn't.
class UrlRequestRunner {
 public:
  UrlRequestRunner(net::URLRequestContext* context, const AckHttpAttempt& attempt);

  void Start() { request_->Start(); }
  // The completion follows, with ERR_ABORTED.
  void Cancel() { request_->Cancel(); }

 private:
  UrlNotifyDelegate delegate_;
  const std::unique_ptr<net::URLRequest> request_;
};

}  // namespace nettrans_http
