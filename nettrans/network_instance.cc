#include "nettrans/network_instance.h"

#include <algorithm>
#include <numeric>
#include <span>

#include "nettrans/network_impl.h"
#include "platform/base/encodings.h"
#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

using zenmo::NetworkError;

// A length below 0, or without data, is 0.
std::span<const uint8_t> Bytes(const void* data, int32_t length) {
  if (!data || length < 0) length = 0;
  return {static_cast<const uint8_t*>(data), static_cast<size_t>(length)};
}

int32_t Sum(std::span<const uint8_t> bytes) {
  return static_cast<int32_t>(std::accumulate(bytes.begin(), bytes.end(), 0u));
}

// By hand, since base::Value would write an address above INT_MAX with a decimal point.
std::string JsonArray(const std::vector<std::string>& elements) {
  std::string text;
  for (const std::string& element : elements) text += (text.empty() ? "" : ",") + element;
  return '[' + text + "]\n";
}

}  // namespace

NetworkInstance::NetworkInstance(int32_t client_version, const std::string& machine_id)
    : impl_(std::make_shared<NetworkImpl>(client_version, machine_id)) {}

void NetworkInstance::GetConfig(NetworkConfig* config) { impl_->GetConfig(config); }

bool NetworkInstance::SetConfig(const NetworkConfig& config) { return impl_->SetConfig(config); }

void NetworkInstance::GetProxy(TProxy* proxy) { *proxy = impl_->GetProxy(); }

bool NetworkInstance::SetProxy(const TProxy& proxy) { return impl_->SetProxy(proxy); }

int32_t NetworkInstance::TestProxy(const TProxy& proxy, int32_t timeout_ms) {
  return impl_->TestProxy(proxy, timeout_ms);
}

void NetworkInstance::SetStatusChangedCallback(StatusChangedFn fn, void* context) {
  impl_->SetStatusChangedCallback(fn, context);
}

bool NetworkInstance::Start() { return impl_->Start(); }

void NetworkInstance::RequestStop() { impl_->RequestStop(); }

void NetworkInstance::Stop() { impl_->Stop(); }

bool NetworkInstance::IsStarted() { return impl_->is_started(); }

int32_t NetworkInstance::GetNetworkAliveState() {
  return impl_->neighbourhood().alive_watch().state();
}

bool NetworkInstance::IsUdpAvailable() { return impl_->planner().udp_usable(); }

int32_t NetworkInstance::SetDefaultTimeout(int32_t timeout_ms) {
  if (timeout_ms == -1) timeout_ms = 300000;
  impl_->engine().set_default_timeout(timeout_ms);
  return timeout_ms;
}

int32_t NetworkInstance::GetDefaultTimeout() { return impl_->engine().default_timeout(); }

uint64_t NetworkInstance::NewSerialID() { return impl_->serials().Next(); }

NetworkError NetworkInstance::ResolveHost(const std::string& host, ResolveCompletion completion) {
  return impl_->dns().Resolve(host, std::move(completion), false) ? NetworkError::kOk
                                                                  : NetworkError::kNotRunning;
}

NetworkError NetworkInstance::SendCommandAndWait(int32_t filter_id, int32_t command_id,
                                                 const void* data, int32_t length, void* reply,
                                                 int32_t* reply_length, int32_t timeout_ms) {
  return impl_->sender().SendCommandAndWait(filter_id, command_id, Bytes(data, length), reply,
                                            reply_length, timeout_ms);
}

NetworkError NetworkInstance::SendCommand(int32_t filter_id, int32_t command_id, uint64_t serial,
                                          const void* data, int32_t length, int32_t timeout_ms,
                                          CommandCompletion completion) {
  return impl_->sender().SendCommand(filter_id, command_id, serial, Bytes(data, length), timeout_ms,
                                     std::move(completion));
}

NetworkError NetworkInstance::NonblockingHttpGet(const std::string& url, const HttpPairs& headers,
                                                 int32_t timeout_ms, HttpCompletion completion) {
  return impl_->url_requester().NonblockingHttpRequest(
      "NonblockingHttpGet", {.url = url, .headers = headers, .timeout_ms = timeout_ms},
      std::move(completion));
}

NetworkError NetworkInstance::NonblockingHttpPost(const std::string& url,
                                                  const HttpPairs& parameters,
                                                  const HttpPairs& headers, const void* body,
                                                  int32_t length, int32_t timeout_ms,
                                                  HttpCompletion completion) {
  return impl_->url_requester().NonblockingHttpRequest("NonblockingHttpPost",
                                                       {.url = url,
                                                        .get = false,
                                                        .parameters = parameters,
                                                        .headers = headers,
                                                        .body = Bytes(body, length),
                                                        .timeout_ms = timeout_ms},
                                                       std::move(completion));
}

NetworkError NetworkInstance::NonblockingHttpRequest(
    const std::string& url, bool get, bool keep_alive, const HttpPairs& parameters,
    const HttpPairs& headers, const std::string& body, const HttpUpload* upload, int32_t timeout_ms,
    nettrans::HttpStreamReceiver* observer, uint64_t session_id, HttpCompletion completion) {
  return impl_->url_requester().NonblockingHttpRequest(
      "NonblockingHttpRequest",
      {url, get, keep_alive, parameters, headers,
       Bytes(body.data(), static_cast<int32_t>(body.size())), upload, observer, session_id,
       timeout_ms},
      std::move(completion));
}

NetworkError NetworkInstance::NonblockingHttpWithHostPort(int32_t port, bool get, bool keep_alive,
                                                          uint64_t serial, const void* data,
                                                          int32_t length, int32_t timeout_ms,
                                                          const std::string& host,
                                                          CommandCompletion completion) {
  return impl_->url_requester().NonblockingHttpWithHostPort(
      host, port,
      {get, keep_alive, serial, Bytes(data, length), timeout_ms, std::move(completion)});
}

NetworkError NetworkInstance::NonblockingHttpByCommand(int32_t filter_id, int32_t command_id,
                                                       bool get, uint64_t serial, const void* data,
                                                       int32_t length, int32_t timeout_ms,
                                                       CommandCompletion completion) {
  return impl_->url_requester().NonblockingHttpByCommand(
      filter_id, command_id,
      {get, false, serial, Bytes(data, length), timeout_ms, std::move(completion)});
}

NetworkError NetworkInstance::SendCommandWithSerial(int32_t filter_id, int32_t command_id,
                                                    const void* data, int32_t length,
                                                    uint64_t serial, int32_t timeout_ms,
                                                    int32_t attempt_index) {
  return impl_->sender().SendCommandWithSerial(filter_id, command_id, Bytes(data, length), serial,
                                               timeout_ms, attempt_index);
}

NetworkError NetworkInstance::SendCommandToAddress(uint32_t ip, uint16_t port, int32_t command_id,
                                                   const void* data, int32_t length,
                                                   uint64_t serial, int32_t timeout_ms, int32_t) {
  return impl_->sender().SendCommandToAddress({ip, port}, command_id, Bytes(data, length), serial,
                                              timeout_ms);
}

void NetworkInstance::CancelCommand(uint64_t serial) { impl_->engine().Cancel(serial); }

bool NetworkInstance::TakeCommandReply(uint64_t serial, void* buffer, int32_t* length) {
  return impl_->engine().TakeReply(serial, buffer, length);
}

NetworkError NetworkInstance::PostToFirstServer(int32_t filter_id, int32_t command_id,
                                                const void* data, int32_t length, uint32_t* ip,
                                                int32_t* port) {
  if (!impl_->is_started()) return NetworkError::kNotRunning;
  return impl_->poster().PostToFirstServer(filter_id, command_id, Bytes(data, length), ip, port);
}

void NetworkInstance::AddReplyObserver(int32_t command_id, ReplyObserverFn fn, void* context) {
  impl_->observers().AddReplyObserver(command_id, fn, context);
}

void NetworkInstance::RemoveReplyObserver(int32_t command_id, ReplyObserverFn fn, void* context) {
  impl_->observers().RemoveReplyObserver(command_id, fn, context);
}

bool NetworkInstance::Post(uint32_t type_or_command, uint32_t ip, uint16_t port, uint64_t serial,
                           const void* data, int32_t length, int32_t, const TProxy* proxy,
                           bool force_udp) {
  return impl_->Post(type_or_command, {ip, port}, serial, Bytes(data, length), proxy, force_udp);
}

bool NetworkInstance::PostToServer(int32_t filter_id, int32_t command_id, const void* data,
                                   int32_t length, int32_t index, int32_t preferred_transport,
                                   int32_t* used_transport) {
  return impl_->poster().PostToServer(filter_id, command_id, Bytes(data, length), index,
                                      preferred_transport, used_transport);
}

bool NetworkInstance::PostToServerAuto(int32_t filter_id, int32_t command_id, const void* data,
                                       int32_t length, int32_t kind) {
  return impl_->poster().PostToServerAuto(filter_id, command_id, Bytes(data, length), kind);
}

void NetworkInstance::AddReceiver(int32_t command_id, CommandReceiverFn fn, void* context) {
  impl_->observers().AddReceiver(command_id, fn, context);
}

void NetworkInstance::RemoveReceiver(int32_t command_id, CommandReceiverFn fn, void* context) {
  impl_->observers().RemoveReceiver(command_id, fn, context);
}

bool NetworkInstance::SendThroughRelay(uint32_t relay_ip, uint16_t relay_port, uint32_t user_id,
                                       const void* data, int32_t length) {
  const auto relay = impl_->neighbourhood().relay_client();
  return relay && relay->SendToUser({relay_ip, relay_port}, user_id, Bytes(data, length));
}

NetworkError NetworkInstance::SendHttpRequest(
    const std::string& url, bool get, int32_t* http_status, void* reply, int32_t* reply_length,
    int32_t timeout_ms, const HttpUpload* upload, const HttpPairs& parameters,
    const HttpPairs& headers, nettrans::HttpStreamReceiver* observer, const void* data,
    int32_t length, uint64_t session_id, bool keep_alive, UrlChangedFn url_changed, void* context) {
  return impl_->url_requester().SendHttpRequest(
      {url, get, keep_alive, parameters, headers, Bytes(data, length), upload, observer, session_id,
       timeout_ms},
      http_status, reply, reply_length, url_changed, context);
}

void NetworkInstance::SetHttpResultCallback(TryCountsCallback callback) {
  impl_->SetTryCountsCallback(std::move(callback));
}

NetworkError NetworkInstance::NonblockingCUrlGet(const std::string& url, int32_t body_mode,
                                                 const HttpPairs& headers,
                                                 HttpCompletion completion) {
  return impl_->http_stacks().NonblockingCUrlGet(url, body_mode, headers, std::move(completion));
}

NetworkError NetworkInstance::NonblockingCUrlPost(const std::string& url, const HttpPairs& fields,
                                                  const HttpPairs& headers, int32_t body_mode,
                                                  HttpCompletion completion) {
  return impl_->http_stacks().NonblockingCUrlPost(url, fields, headers, body_mode,
                                                  std::move(completion));
}

NetworkError NetworkInstance::NonblockingCUrlPostData(const std::string& url,
                                                      const HttpPairs& headers, const void* data,
                                                      int32_t length, int32_t body_mode,
                                                      HttpCompletion completion) {
  return impl_->http_stacks().NonblockingCUrlPostData(url, headers, Bytes(data, length), body_mode,
                                                      std::move(completion));
}

NetworkError NetworkInstance::HttpStreamDownload(const std::string& url, int32_t method,
                                                 int32_t body_mode, const HttpPairs& headers,
                                                 HttpStreamNotify* notify) {
  return impl_->http_stacks().HttpStreamDownload(url, method, body_mode, headers, notify);
}

void NetworkInstance::StopRequest(uint64_t request_id) {
  impl_->http_stacks().StopRequest(request_id);
}

void NetworkInstance::SetHttpObserver(IHttpQualityObserver* observer) {
  impl_->http_stacks().SetHttpObserver(observer);
}

void NetworkInstance::SetRegistryStore(IRegistryStore* store) {
  impl_->http_stacks().SetRegistryStore(store);
}

void NetworkInstance::SetUserID(uint32_t user_id) { impl_->serials().set_user_id(user_id); }

uint32_t NetworkInstance::GetUserID() { return impl_->serials().user_id(); }

int32_t NetworkInstance::GetServerCount(int32_t command_id) {
  return impl_->servers().GetServerCount(command_id);
}

int32_t NetworkInstance::GetTryCount(int32_t command_id) {
  return impl_->planner().GetTryCount(command_id);
}

ZNatType NetworkInstance::GetNatType() { return impl_->own().nat_type(); }

void NetworkInstance::SetNatType(int32_t type) { impl_->SetNatType(type); }

ZNatType NetworkInstance::DetectNatType() {
  return impl_->neighbourhood().nat_detector().DetectNatType();
}

int32_t NetworkInstance::GetConnectType() { return impl_->connect_type(); }

void NetworkInstance::GetCallStatistics(CallStatistics* out) {
  if (out) *out = impl_->diagnostics().GetCallStatistics(impl_->connect_type());
}

void NetworkInstance::SetClientVersion(int32_t version) { impl_->set_client_version(version); }

int32_t NetworkInstance::GetClientVersion() { return impl_->client_version(); }

uint32_t NetworkInstance::GetLocalIP() { return impl_->own().local_address().ip; }

int32_t NetworkInstance::GetLocalPort() { return impl_->local_port(); }

uint32_t NetworkInstance::GetPeerIP() { return impl_->own().peer_address().ip; }

int32_t NetworkInstance::GetPeerPort() { return impl_->own().peer_address().port; }

int32_t NetworkInstance::GetUdpUPnPPort() {
  return impl_->neighbourhood().upnp_helper().result().udp_port;
}

int32_t NetworkInstance::GetTcpUPnPPort() {
  return impl_->neighbourhood().upnp_helper().result().tcp_port;
}

bool NetworkInstance::GetMacAddress(uint8_t out[6]) {
  std::ranges::copy(impl_->own().mac_address(), out);
  return true;
}

uint32_t NetworkInstance::GetServerTime() { return impl_->servers().GetServerTime(); }

void NetworkInstance::SetUserInfo(const UserInfo& info) {
  impl_->neighbourhood().SetUserInfo(info);
}

int32_t NetworkInstance::GetUserNatType() { return impl_->own().user_info().natType; }

int32_t NetworkInstance::StringChecksum(const std::wstring& text) {
  std::wstring counted;
  for (wchar_t c : text) {
    if (c != L' ' && c != L'-') counted += c;
  }
  const std::string bytes = base::SysWideToMultiByte(base::ToLowerASCII(counted), 936);
  return Sum(Bytes(bytes.data(), static_cast<int32_t>(bytes.size())));
}

int32_t NetworkInstance::ByteChecksum(const void* data, int32_t count) {
  return Sum(Bytes(data, count));
}

int32_t NetworkInstance::SetTransmissionOverride(int32_t value) {
  zenmo_network::detail::SetTransmissionOverride(value);
  return value;
}

void NetworkInstance::TakeIpRequestStats(IpRequestStats* out) {
  if (const auto relay = impl_->neighbourhood().relay_client()) *out = relay->TakeStats();
}

int32_t NetworkInstance::GetHttpSocketCount() { return impl_->http_client().connecting_count(); }

void NetworkInstance::SetCheckConnectivity(bool check) {
  impl_->diagnostics().connectivity().SetCheckConnectivity(check);
}

void NetworkInstance::WriteConnectivityFile() { impl_->WriteConnectivityFile(); }

void NetworkInstance::MarkStartTime() { impl_->MarkStartTime(); }

base::TimeTicks NetworkInstance::GetStartTime() { return impl_->start_time(); }

bool NetworkInstance::IsStartTimeMarked() { return impl_->is_start_time_marked(); }

std::string NetworkInstance::GetUnansweredServers() {
  std::vector<std::string> objects;
  for (const UnansweredTarget& target : impl_->diagnostics().unanswered().GetUnansweredServers()) {
    objects.push_back(base::StringPrintf(R"({"connectType":%d,"ip":%u,"port":%d})", target.by_http,
                                         target.address.ip, target.address.port));
  }
  return JsonArray(objects);
}

std::string NetworkInstance::GetServerInfos(int32_t filter_id, int32_t command_id) {
  std::vector<std::string> objects;
  for (const ServerEntry& server : impl_->planner().GetServersForCommand(filter_id, command_id)) {
    if (const uint32_t ip = zenmo::StringToSockAddr(server.host)) {
      objects.push_back(base::StringPrintf(R"({"ip":%u,"port":%d})", ip, server.udpPort));
    }
  }
  return JsonArray(objects);
}

bool NetworkInstance::GetSeafileServers(int32_t command_id, uint32_t filter_id, uint32_t* index,
                                        std::vector<ServerEntry>* servers,
                                        int32_t* first_timeout_ms) {
  if (!index || !servers || !first_timeout_ms) return false;
  servers->clear();
  impl_->seafile().GetServersInfo(command_id, filter_id, index, servers, first_timeout_ms);
  return true;
}

bool NetworkInstance::ResolveUrlHost(const std::string& host, uint16_t http_port,
                                     uint16_t https_port, std::vector<ServerEntry>* servers,
                                     int32_t* update_interval) {
  if (update_interval) *update_interval = impl_->servers().update_interval();
  if (!servers) return false;
  *servers = impl_->servers().ResolveUrlHost(host, http_port, https_port);
  return true;
}

int32_t NetworkInstance::GetTransmissionType(int32_t command_id, int32_t length) {
  return TransmissionTypeOf(command_id, length);
}

int32_t NetworkInstance::GetCommandClass(int32_t command_id) { return ClassOfCommand(command_id); }

void NetworkInstance::StartNatCheck(uint32_t server_ip, uint16_t server_port,
                                    INatCheckObserver* observer) {
  impl_->neighbourhood().nat_checker().StartNatCheck({server_ip, server_port}, observer);
}

}  // namespace zenmo_network::detail
