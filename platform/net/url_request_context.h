// Carries URL requests on the thread that made it, whose message loop is of TYPE_IO.
// They share its connections. There is no cache and no cookie store.
#pragma once

#include <memory>

#include "platform/base/timer.h"
#include "platform/net/curl.h"
#include "platform/net/url_request.h"

namespace net {

// Outlives its requests.
class URLRequestContext {
 public:
  URLRequestContext();
  URLRequestContext(const URLRequestContext&) = delete;
  URLRequestContext& operator=(const URLRequestContext&) = delete;

  std::unique_ptr<URLRequest> CreateRequest(const GURL& url, URLRequest::Delegate* delegate);

 private:
  // libcurl tells what it waits for.
  static int WatchSocket(CURL*, curl_socket_t socket, int what, void* context, void*);
  static int SetTimeout(CURLM*, long milliseconds, void* context);

  // Both let libcurl work.
  void Drive(curl_socket_t socket, int events);
  void DriveAll();
  // Tells the requests whose transfers have ended.
  void OnDriven(int transfers_left);

  // They outlive the handle, which calls back while it is freed.
  base::Timer timer_;
  base::Timer connecting_timer_;
  const curl::Multi multi_ = curl::NewMulti();
};

}  // namespace net
