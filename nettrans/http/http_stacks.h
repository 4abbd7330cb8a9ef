// The requests that speak HTTPS too: each goes to the URL request stack or to the curl
// pool, whichever the configuration selects.
#pragma once

#include <atomic>
#include <functional>
#include <span>

#include "nettrans/commands/serial_source.h"
#include "nettrans/curl_model/curl_mulit_thread_manager.h"
#include "nettrans/http/ack_http_controller.h"
#include "nettrans/proxy/proxy_route.h"

namespace zenmo_network::detail {

// INetwork tells what the operations do. Start, Stop and Finalize belong to the owner;
// the rest may come from any thread.
class HttpStacks {
 public:
  using NetworkError = zenmo::NetworkError;

  // `is_running`: whether the network has started and isn't stopping.
  HttpStacks(Servers* servers, const ProxyRoute* proxies, SerialSource* serials,
             std::function<bool()> is_running);

  // Of the pool. The URL request stack runs from the construction until Finalize.
  void Start();
  void Stop() { pool_.StopAll(); }
  void Finalize() { controller_.Finalize(); }

  void SelectUrlRequestStack(bool selected) { url_stack_selected_ = selected; }
  void SetHttpObserver(IHttpQualityObserver* observer);
  void SetRegistryStore(IRegistryStore* store) { controller_.SetRegistryStore(store); }

  NetworkError NonblockingCUrlGet(const std::string& url, int32_t body_mode,
                                  const HttpPairs& headers, HttpCompletion completion);
  NetworkError NonblockingCUrlPost(const std::string& url, const HttpPairs& fields,
                                   const HttpPairs& headers, int32_t body_mode,
                                   HttpCompletion completion);
  NetworkError NonblockingCUrlPostData(const std::string& url, const HttpPairs& headers,
                                       std::span<const uint8_t> data, int32_t body_mode,
                                       HttpCompletion completion);
  NetworkError HttpStreamDownload(const std::string& url, int32_t method, int32_t body_mode,
                                  const HttpPairs& headers, scoped_refptr<HttpStreamNotify> notify);
  void StopRequest(uint64_t request_id);

 private:
  // Logs the call, and tells whether the network takes requests.
  bool Admit(const char* operation, const std::string& url) const;
  // Both complete a request that has its method, its body and its receiver.
  NetworkError StartUrlRequest(const std::string& url, const HttpPairs& headers,
                               nettrans_http::AckHttpRequest request);
  NetworkError StartCurlRequest(const std::string& url, CurlTaskRequest request,
                                CurlReceiver receiver);
  // Empty for none.
  curl::Proxy ProxyInUse() const;

  Servers* const servers_;
  const ProxyRoute* const proxies_;
  SerialSource* const serials_;
  const std::function<bool()> is_running_;
  std::atomic<bool> url_stack_selected_{false};
  CUrlMulitThreadManager pool_;
  nettrans_http::AckHttpController controller_{servers_};
};

}  // namespace zenmo_network::detail
