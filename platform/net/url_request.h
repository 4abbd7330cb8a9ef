// One HTTP or HTTPS request, whose body is read piece by piece.
//
// It follows redirects, decodes gzip and deflate, and sends only the headers that it
// is given, besides Host and Content-Length. When an HTTPS URL has an address for its
// host, the certificate must be that of the name in the header Host.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "platform/base/timer.h"
#include "platform/net/curl.h"
#include "platform/net/gurl.h"
#include "platform/net/http_request_headers.h"
#include "platform/net/io_buffer.h"
#include "platform/net/net_errors.h"

namespace net {

struct HttpResponseInfo {
  int response_code = 0;
  int64_t content_length = -1;  // as the server told it
  std::string socket_address;   // without the port
  base::Time request_time;
  base::Time response_time;
};

// Made by a URLRequestContext, and used on its thread.
class URLRequest {
 public:
  // But for OnBeforeNetworkStart, each call is a task of its own: the delegate may
  // cancel or destroy the request in it.
  class Delegate {
   public:
    // Inside Start.
    virtual void OnBeforeNetworkStart(URLRequest* request) = 0;
    virtual void OnReceivedRedirect(URLRequest* request) = 0;
    // After these two nothing happens until the request is cancelled.
    virtual void OnAuthRequired(URLRequest* request) = 0;
    virtual void OnSSLCertificateError(URLRequest* request) = 0;
    // Once: the body can be read, unless the request has an error.
    virtual void OnResponseStarted(URLRequest* request) = 0;
    // Ends a pending read; 0 at the end of the body, and with an error.
    virtual void OnReadCompleted(URLRequest* request, int bytes_read) = 0;

   protected:
    ~Delegate() = default;
  };

  URLRequest(const URLRequest&) = delete;
  URLRequest& operator=(const URLRequest&) = delete;
  // Ends the transfer without a word to the delegate.
  ~URLRequest() { CloseTransfer(); }

  // Before Start. Without an upload, which may be empty, the method is GET.
  void set_upload(std::shared_ptr<const std::string> body) { upload_ = std::move(body); }
  void set_proxy(curl::Proxy proxy) { proxy_ = std::move(proxy); }
  void SetExtraRequestHeaders(HttpRequestHeaders headers) { headers_ = std::move(headers); }
  void Start();

  // The number of bytes that were there. 0 at the end of the body, with an error, and
  // when the read is pending: then OnReadCompleted follows.
  int Read(IOBuffer* buffer, int size);
  bool is_io_pending() const { return pending_buffer_ && error_ == OK; }

  // Drops what hasn't been read. A delegate that waits for the response or for a read
  // is still called, later. The first error stays.
  void Cancel() { CancelWithError(ERR_ABORTED); }
  void CancelWithError(Error error);

  // Bytes of the upload that have left so far.
  int64_t GetUploadProgress() const;

  const GURL& url() const { return url_; }
  const HttpRequestHeaders& extra_request_headers() const { return headers_; }
  Error error() const { return error_; }
  const HttpResponseInfo& response_info() const { return response_; }

 private:
  friend class URLRequestContext;

  enum class Phase { kWaitingForResponse, kWaitingForCancel, kReading };

  URLRequest(const GURL& url, Delegate* delegate, CURLM* multi)
      : url_(url), delegate_(delegate), multi_(multi) {}

  bool OpenTransfer();
  void CloseTransfer();
  void NoteResponse();

  // From inside libcurl: they take note, and leave the delegate to Notify.
  static size_t OnHeaderLine(char* line, size_t, size_t size, void* request);
  static size_t OnBody(char* bytes, size_t, size_t size, void* request);
  void OnHeadEnded();
  void OnTransferEnded(CURLcode result);
  void NotifySoon();

  void Notify();
  void NotifyOfResponse();
  bool CanRead() const { return error_ != OK || read_ < received_.size() || result_; }
  int TakeReceived(IOBuffer* buffer, int size);
  void Resume();

  const GURL url_;
  Delegate* const delegate_;
  CURLM* const multi_;
  HttpRequestHeaders headers_;
  std::shared_ptr<const std::string> upload_;
  curl::Proxy proxy_;

  curl::StringList header_lines_;
  curl::StringList connect_to_;
  curl::Easy easy_;

  // What libcurl has brought.
  int untold_redirects_ = 0;
  bool has_head_ = false;
  bool challenged_ = false;
  std::string received_;
  size_t read_ = 0;  // of `received_`
  bool paused_ = false;
  bool resuming_ = false;
  std::optional<CURLcode> result_;

  // What the delegate sees.
  Phase phase_ = Phase::kWaitingForResponse;
  Error error_ = OK;
  HttpResponseInfo response_;
  scoped_refptr<IOBuffer> pending_buffer_;
  int pending_size_ = 0;
  base::TimeTicks turn_ends_;
  base::Timer notification_;
};

}  // namespace net
