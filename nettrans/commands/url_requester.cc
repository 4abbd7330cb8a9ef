#include "nettrans/commands/url_requester.h"

#include <algorithm>

#include "nettrans/common/core_log.h"
#include "nettrans/common/http_url.h"
#include "nettrans/diagnostics/call_counter.h"
#include "platform/base/settings.h"

namespace zenmo_network::detail {
namespace {

using zenmo::NetworkError;

constexpr int32_t kShortestProbeMs = 1000;  // for a caller that gives no time

void Log(const char* operation, const std::string& details) {
  CORE_LOG(INFO) << "zenmo_network::detail::NetworkImpl::" << operation << details;
}

bool HasFile(const UrlRequester::Request& request) {
  return request.upload && !request.upload->path.empty();
}

bool ForgesLines(const UrlRequester::Request& request) {
  // Of a query only the values are escaped.
  const bool in_query = request.get || !request.body.empty();
  return HasLineBreak(request.url) || HasLineBreak(request.headers) ||
         (HasFile(request) && HasLineBreak(request.upload->contentType)) ||
         (in_query && std::ranges::any_of(request.parameters, [](const auto& pair) {
            return HasLineBreak(pair.first);
          }));
}

}  // namespace

NetworkError UrlRequester::NonblockingHttpRequest(const char* operation, const Request& request,
                                                  HttpCompletion completion) {
  Log(operation, "url=" + WithoutLogin(request.url));
  if (!engine_->IsRunning()) return NetworkError::kNotRunning;
  const auto package = NewUrlPackage(request);
  if (!package) return NetworkError::kBadUrl;
  package->urlRequest->resultFn = std::move(completion);
  return Enqueue(package);
}

NetworkError UrlRequester::SendHttpRequest(const Request& request, int32_t* http_status,
                                           void* reply, int32_t* reply_length,
                                           UrlChangedFn url_changed, void* context) {
  const int32_t capacity = reply && reply_length ? std::max(*reply_length, 0) : 0;
  if (http_status) *http_status = 0;
  if (reply_length) *reply_length = 0;
  if (!engine_->IsRunning()) return NetworkError::kNotRunning;
  const auto package = NewUrlPackage(request);
  if (!package) return NetworkError::kBadUrl;
  package->replyBuffer = {static_cast<uint8_t*>(reply), static_cast<size_t>(capacity)};

  const NetworkError result = engine_->EnqueueAndWait(package);
  if (http_status) *http_status = package->responseCode;
  if (reply_length) *reply_length = package->replyLength;
  const std::string& url = package->urlRequest->content.url;
  if (url_changed && url != request.url) url_changed(context, url);
  return result;
}

NetworkError UrlRequester::NonblockingHttpWithHostPort(const std::string& host, int32_t port,
                                                       Command command) {
  Log("NonblockingHttpWithHostPort", " host=" + host + " port=" + std::to_string(port));
  if (!engine_->IsRunning()) return NetworkError::kNotRunning;
  if (HasLineBreak(host)) return NetworkError::kBadUrl;
  const auto package =
      NewPackage(kFramedCommand, command.get, command.keep_alive, command.timeout_ms);
  package->serial = command.serial;
  package->data = command.data;
  package->serialResultFn = std::move(command.completion);
  InitHttpTimeoutControl(host + ":" + std::to_string(port), package.get());
  calls_->CountCall();
  return Enqueue(package);
}

NetworkError UrlRequester::NonblockingHttpByCommand(int32_t filter_id, int32_t command_id,
                                                    Command command) {
  const std::vector<ServerEntry> servers = planner_->GetServersForCommand(filter_id, command_id);
  if (servers.empty()) return NetworkError::kNoServer;
  return NonblockingHttpWithHostPort(servers[0].host, servers[0].httpPort, std::move(command));
}

bool UrlRequester::ProbeProxy(const ProxySettings& proxy, int32_t timeout_ms) {
  const std::string host = base::GetSetting("LOGIN_HOST", "");
  if (host.empty()) {
    CORE_LOG(WARNING) << "An HTTP proxy can't be tested without the setting LOGIN_HOST";
    return false;
  }
  if (proxy.address.ip == 0) return false;
  const auto package = std::make_shared<CommandPackage>();
  package->serial = serials_->Next();
  package->commandID = kByHttp | kHttpGet | kProxyProbe | kThroughProxy;
  package->urlRequest.emplace().testedProxy = proxy;
  package->timeoutMs = timeout_ms > 0 ? timeout_ms : kShortestProbeMs;
  uint8_t reply[512];
  package->replyBuffer = reply;
  // It is the proxy that looks the host up.
  package->plan.Append({.sendType = static_cast<uint32_t>(package->commandID),
                        .host = zenmo::SockAddrToString(proxy.address.ip),
                        .headerHost = host,
                        .port = proxy.address.port});
  const NetworkError result = engine_->EnqueueAndWait(package);
  return result == NetworkError::kOk || result == NetworkError::kReplyTooLong;
}

std::shared_ptr<CommandPackage> UrlRequester::NewUrlPackage(const Request& request) {
  const auto package = NewPackage(kUrlRequest, request.get, request.keep_alive, request.timeout_ms);
  if (!ParseHttpUrl(request.url).is_valid() || ForgesLines(request) ||
      (HasFile(request) && !request.body.empty())) {
    return nullptr;
  }
  package->serial = serials_->Next();
  package->data = request.body;
  package->urlRequest->observer = request.observer;
  UrlRequest::Content& asked_for = package->urlRequest->askedFor;
  asked_for = {.url = request.url,
               .parameters = request.parameters,
               .headers = request.headers,
               .sessionID = request.session_id};
  if (HasFile(request)) asked_for.upload = *request.upload;
  InitHttpTimeoutControl(request.url, package.get());
  package->urlRequest->content = asked_for;
  return package;
}

std::shared_ptr<CommandPackage> UrlRequester::NewPackage(uint32_t content, bool get,
                                                         bool keep_alive,
                                                         int32_t timeout_ms) const {
  uint32_t send_type = planner_->MakeSendTypeBase() | kByHttp | content;
  if (get) send_type |= kHttpGet;
  if (keep_alive) send_type |= kKeepAlive;
  auto package = std::make_shared<CommandPackage>();
  package->commandID = static_cast<int32_t>(send_type);
  package->urlRequest.emplace();
  package->timeoutMs = timeout_ms == -1 ? engine_->default_timeout() : timeout_ms;
  return package;
}

// Every attempt gets the caller's whole time.
void UrlRequester::InitHttpTimeoutControl(const std::string& url, CommandPackage* package) const {
  Log("InitHttpTimeoutControl", "url=" + WithoutLogin(url));
  const GURL parsed = ParseHttpUrl(url);
  package->urlRequest->askedFor.port = static_cast<uint16_t>(parsed.EffectiveIntPort());
  const std::vector<ServerEntry> answers =
      servers_->ResolveUrl(parsed, planner_->proxies().ForOwnClient().has_value());
  for (const ServerEntry& answer : answers) {
    package->plan.Append({0, static_cast<uint32_t>(package->commandID), package->timeoutMs,
                          answer.host, answer.headerHost, answer.httpPort});
  }
  package->timeoutMs = static_cast<int32_t>(
      std::clamp<int64_t>(package->timeoutMs * std::ssize(answers), INT32_MIN, INT32_MAX));
}

NetworkError UrlRequester::Enqueue(std::shared_ptr<CommandPackage> package) {
  package->KeepData();
  package->audience = CommandPackage::kCompletion;
  return engine_->Enqueue(std::move(package)) ? NetworkError::kOk : NetworkError::kNotRunning;
}

}  // namespace zenmo_network::detail
