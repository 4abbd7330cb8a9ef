#include "nettrans/http/http_stacks.h"

#include "nettrans/common/core_log.h"
#include "nettrans/common/http_url.h"

namespace zenmo_network::detail {
namespace {

using nettrans_http::AckHttpRequest;
using nettrans_http::AckHttpResponse;
using nettrans_http::kMethodGet;
using nettrans_http::kMethodPost;
using zenmo::NetworkError;

std::string WithQuery(const std::string& url, const HttpPairs& fields) {
  if (fields.empty()) return url;
  const std::string sent = url.substr(0, url.find('#'));
  return sent + (sent.find('?') == sent.npos ? '?' : '&') + JoinFields(fields);
}

AckHttpRequest PlainRequest(int32_t method, std::string body, HttpCompletion completion) {
  AckHttpRequest request{.method = method, .body = std::move(body)};
  if (!completion) return request;
  request.completion = [completion = std::move(completion)](const AckHttpResponse& response) {
    completion(static_cast<NetworkError>(response.result), response.status,
               response.body.empty() ? nullptr : response.body.data(),
               static_cast<int32_t>(response.body.size()));
  };
  return request;
}

}  // namespace

HttpStacks::HttpStacks(Servers* servers, const ProxyRoute* proxies, SerialSource* serials,
                       std::function<bool()> is_running)
    : servers_(servers), proxies_(proxies), serials_(serials), is_running_(std::move(is_running)) {
  controller_.Initialize();
}

void HttpStacks::Start() {
  pool_.Start([this](const CurlServerEntry& server, bool success) {
    servers_->SetUrlHostResult(
        {server.host, server.headerHost, 0, server.httpPort, server.httpsPort}, success);
  });
}

void HttpStacks::SetHttpObserver(IHttpQualityObserver* observer) {
  if (url_stack_selected_) {
    controller_.SetObserver(observer);
  } else {
    pool_.SetObserver(observer);
  }
}

void HttpStacks::StopRequest(uint64_t request_id) {
  if (url_stack_selected_) {
    controller_.StopRequest(request_id);
  } else {
    pool_.StopRequest(static_cast<uint32_t>(request_id));
  }
}

NetworkError HttpStacks::NonblockingCUrlGet(const std::string& url, int32_t body_mode,
                                            const HttpPairs& headers, HttpCompletion completion) {
  if (url_stack_selected_) {
    return StartUrlRequest(url, headers, PlainRequest(kMethodGet, {}, std::move(completion)));
  }
  if (!Admit("NonblockingCUrlGet", url)) return NetworkError::kNotRunning;
  return StartCurlRequest(url, {.headers = headers, .body_mode = body_mode},
                          {.completion = std::move(completion)});
}

NetworkError HttpStacks::NonblockingCUrlPost(const std::string& url, const HttpPairs& fields,
                                             const HttpPairs& headers, int32_t body_mode,
                                             HttpCompletion completion) {
  if (!Admit("NonblockingCUrlPost", url)) return NetworkError::kNotRunning;
  if (url_stack_selected_) {
    return StartUrlRequest(WithQuery(url, fields), headers,
                           PlainRequest(kMethodPost, {}, std::move(completion)));
  }
  return StartCurlRequest(
      url, {.headers = headers, .post_body = JoinFields(fields), .body_mode = body_mode},
      {.completion = std::move(completion)});
}

NetworkError HttpStacks::NonblockingCUrlPostData(const std::string& url, const HttpPairs& headers,
                                                 std::span<const uint8_t> data, int32_t body_mode,
                                                 HttpCompletion completion) {
  if (!Admit("NonblockingCUrlPostData", url)) return NetworkError::kNotRunning;
  std::string body(data.begin(), data.end());
  if (url_stack_selected_) {
    return StartUrlRequest(url, headers,
                           PlainRequest(kMethodPost, std::move(body), std::move(completion)));
  }
  return StartCurlRequest(
      url, {.headers = headers, .post_body = std::move(body), .body_mode = body_mode},
      {.completion = std::move(completion)});
}

NetworkError HttpStacks::HttpStreamDownload(const std::string& url, int32_t method,
                                            int32_t body_mode, const HttpPairs& headers,
                                            scoped_refptr<HttpStreamNotify> notify) {
  if (url_stack_selected_) {
    AckHttpRequest request{.method = method};
    if (notify) {
      request.data_callback = base::Bind(&HttpStreamNotify::OnData, notify);
      request.stream_done_callback = base::Bind(&HttpStreamNotify::OnFinished, notify);
    }
    return StartUrlRequest(url, headers, std::move(request));
  }
  if (!Admit("HttpStreamDownload", url)) return NetworkError::kNotRunning;
  return StartCurlRequest(url, {.headers = headers, .body_mode = body_mode},
                          {.notify = std::move(notify)});
}

bool HttpStacks::Admit(const char* operation, const std::string& url) const {
  CORE_LOG(INFO) << "zenmo_network::detail::NetworkImpl::" << operation
                 << "url=" << WithoutLogin(url);
  return is_running_();
}

NetworkError HttpStacks::StartUrlRequest(const std::string& url, const HttpPairs& headers,
                                         AckHttpRequest request) {
  if (HasLineBreak(url) || HasLineBreak(headers)) return NetworkError::kBadUrl;
  request.request_id = serials_->Next();
  request.url = ParseHttpUrl(url);
  request.proxy = ProxyInUse();
  for (const auto& [name, value] : headers) request.headers[name] = value;
  return controller_.StartRequest(std::move(request)) ? NetworkError::kOk : NetworkError::kBadUrl;
}

NetworkError HttpStacks::StartCurlRequest(const std::string& url, CurlTaskRequest request,
                                          CurlReceiver receiver) {
  if (HasLineBreak(url) || HasLineBreak(request.headers)) return NetworkError::kBadUrl;
  const GURL parsed = ParseHttpUrl(url);
  request.proxy = ProxyInUse();
  for (const ServerEntry& answer :
       servers_->ResolveUrl(parsed, !request.proxy.host_and_port.empty())) {
    request.servers.push_back({answer.host, answer.headerHost, answer.httpPort, answer.httpsPort});
  }
  if (request.servers.empty()) return NetworkError::kBadUrl;
  request.scheme = parsed.SchemeIs("https") ? "https" : "http";
  request.path = parsed.PathForRequest();
  return pool_.StartRequest(std::move(request), std::move(receiver)) ? NetworkError::kOk
                                                                     : NetworkError::kNotRunning;
}

curl::Proxy HttpStacks::ProxyInUse() const {
  const std::optional<ProxySettings> proxy = proxies_->ForHttp();
  if (!proxy) return {};
  return {proxy->HostAndPort(), proxy->user, proxy->password};
}

}  // namespace zenmo_network::detail
