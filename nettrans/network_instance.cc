// The network object that a program holds.
#include <algorithm>
#include <numeric>
#include <span>

#include "common/unknown.h"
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

// Each operation goes to the object behind it, which lives on while a layer of this library
// holds it.
class NetworkInstance final : public zenmo::Implements<INetwork> {
 public:
  NetworkInstance(int32_t client_version, const std::string& machine_id)
      : impl_(std::make_shared<NetworkImpl>(client_version, machine_id)) {}

  NetworkImplHandle GetNetworkImpl() override { return impl_; }
  void GetConfig(NetworkConfig* config) override { impl_->GetConfig(config); }
  bool SetConfig(const NetworkConfig& config) override { return impl_->SetConfig(config); }
  void GetProxy(TProxy* proxy) override { *proxy = impl_->GetProxy(); }
  bool SetProxy(const TProxy& proxy) override { return impl_->SetProxy(proxy); }
  void SetForceTransfer(bool) override {}  // nobody asks for it
  int32_t TestProxy(const TProxy& proxy, int32_t timeout_ms) override {
    return impl_->TestProxy(proxy, timeout_ms);
  }
  void SetStatusChangedCallback(StatusChangedFn fn, void* context) override {
    impl_->SetStatusChangedCallback(fn, context);
  }
  bool Start() override { return impl_->Start(); }
  void RequestStop() override { impl_->RequestStop(); }
  void Stop() override { impl_->Stop(); }
  bool IsStarted() override { return impl_->is_started(); }
  int32_t GetNetworkAliveState() override { return impl_->neighbourhood().alive_watch().state(); }
  bool IsUdpAvailable() override { return impl_->planner().udp_usable(); }
  int32_t SetDefaultTimeout(int32_t timeout_ms) override {
    if (timeout_ms == -1) timeout_ms = 300000;
    impl_->engine().set_default_timeout(timeout_ms);
    return timeout_ms;
  }
  int32_t GetDefaultTimeout() override { return impl_->engine().default_timeout(); }
  uint64_t NewSerialID() override { return impl_->serials().Next(); }
  NetworkError ResolveHost(const std::string& host, ResolveCompletion completion) override {
    return impl_->dns().Resolve(host, std::move(completion), false) ? NetworkError::kOk
                                                                    : NetworkError::kNotRunning;
  }
  NetworkError SendCommandAndWait(int32_t filter_id, int32_t command_id, const void* data,
                                  int32_t length, void* reply, int32_t* reply_length,
                                  int32_t timeout_ms) override {
    return impl_->sender().SendCommandAndWait(filter_id, command_id, Bytes(data, length), reply,
                                              reply_length, timeout_ms);
  }
  NetworkError SendCommand(int32_t filter_id, int32_t command_id, uint64_t serial, const void* data,
                           int32_t length, int32_t timeout_ms,
                           CommandCompletion completion) override {
    return impl_->sender().SendCommand(filter_id, command_id, serial, Bytes(data, length),
                                       timeout_ms, std::move(completion));
  }
  NetworkError NonblockingHttpGet(const std::string& url, const HttpPairs& headers,
                                  int32_t timeout_ms, HttpCompletion completion) override {
    return impl_->url_requester().NonblockingHttpRequest(
        "NonblockingHttpGet", {.url = url, .headers = headers, .timeout_ms = timeout_ms},
        std::move(completion));
  }
  NetworkError NonblockingHttpPost(const std::string& url, const HttpPairs& parameters,
                                   const HttpPairs& headers, const void* body, int32_t length,
                                   int32_t timeout_ms, HttpCompletion completion) override {
    return impl_->url_requester().NonblockingHttpRequest("NonblockingHttpPost",
                                                         {.url = url,
                                                          .get = false,
                                                          .parameters = parameters,
                                                          .headers = headers,
                                                          .body = Bytes(body, length),
                                                          .timeout_ms = timeout_ms},
                                                         std::move(completion));
  }
  NetworkError NonblockingHttpRequest(const std::string& url, bool get, bool keep_alive,
                                      const HttpPairs& parameters, const HttpPairs& headers,
                                      const std::string& body, const HttpUpload* upload,
                                      int32_t timeout_ms, nettrans::HttpStreamReceiver* observer,
                                      uint64_t session_id, HttpCompletion completion) override {
    return impl_->url_requester().NonblockingHttpRequest(
        "NonblockingHttpRequest",
        {url, get, keep_alive, parameters, headers,
         Bytes(body.data(), static_cast<int32_t>(body.size())), upload, observer, session_id,
         timeout_ms},
        std::move(completion));
  }
  NetworkError NonblockingHttpWithHostPort(int32_t port, bool get, bool keep_alive, uint64_t serial,
                                           const void* data, int32_t length, int32_t timeout_ms,
                                           const std::string& host,
                                           CommandCompletion completion) override {
    return impl_->url_requester().NonblockingHttpWithHostPort(
        host, port,
        {get, keep_alive, serial, Bytes(data, length), timeout_ms, std::move(completion)});
  }
  NetworkError NonblockingHttpByCommand(int32_t filter_id, int32_t command_id, bool get,
                                        uint64_t serial, const void* data, int32_t length,
                                        int32_t timeout_ms, CommandCompletion completion) override {
    return impl_->url_requester().NonblockingHttpByCommand(
        filter_id, command_id,
        {get, false, serial, Bytes(data, length), timeout_ms, std::move(completion)});
  }
  NetworkError SendCommandWithSerial(int32_t filter_id, int32_t command_id, const void* data,
                                     int32_t length, uint64_t serial, int32_t timeout_ms,
                                     int32_t attempt_index) override {
    return impl_->sender().SendCommandWithSerial(filter_id, command_id, Bytes(data, length), serial,
                                                 timeout_ms, attempt_index);
  }
  NetworkError SendCommandToAddress(uint32_t ip, uint16_t port, int32_t command_id,
                                    const void* data, int32_t length, uint64_t serial,
                                    int32_t timeout_ms, int32_t) override {
    return impl_->sender().SendCommandToAddress({ip, port}, command_id, Bytes(data, length), serial,
                                                timeout_ms);
  }
  void CancelCommand(uint64_t serial_or_key) override { impl_->engine().Cancel(serial_or_key); }
  bool TakeCommandReply(uint64_t serial, void* buffer, int32_t* length) override {
    return impl_->engine().TakeReply(serial, buffer, length);
  }
  NetworkError PostToFirstServer(int32_t filter_id, int32_t command_id, const void* data,
                                 int32_t length, uint32_t* ip, int32_t* port) override {
    if (!impl_->is_started()) return NetworkError::kNotRunning;
    return impl_->poster().PostToFirstServer(filter_id, command_id, Bytes(data, length), ip, port);
  }
  void AddReplyObserver(int32_t command_id, ReplyObserverFn fn, void* context) override {
    impl_->observers().AddReplyObserver(command_id, fn, context);
  }
  void RemoveReplyObserver(int32_t command_id, ReplyObserverFn fn, void* context) override {
    impl_->observers().RemoveReplyObserver(command_id, fn, context);
  }
  bool Post(uint32_t type_or_command, uint32_t ip, uint16_t port, uint64_t serial, const void* data,
            int32_t length, int32_t, const TProxy* proxy, bool force_udp) override {
    return impl_->Post(type_or_command, {ip, port}, serial, Bytes(data, length), proxy, force_udp);
  }
  bool PostToServer(int32_t filter_id, int32_t command_id, const void* data, int32_t length,
                    int32_t index, int32_t preferred_transport, int32_t* used_transport) override {
    return impl_->poster().PostToServer(filter_id, command_id, Bytes(data, length), index,
                                        preferred_transport, used_transport);
  }
  bool PostToServerAuto(int32_t filter_id, int32_t command_id, const void* data, int32_t length,
                        int32_t kind) override {
    return impl_->poster().PostToServerAuto(filter_id, command_id, Bytes(data, length), kind);
  }
  void AddReceiver(int32_t command_id, CommandReceiverFn fn, void* context) override {
    impl_->observers().AddReceiver(command_id, fn, context);
  }
  void RemoveReceiver(int32_t command_id, CommandReceiverFn fn, void* context) override {
    impl_->observers().RemoveReceiver(command_id, fn, context);
  }
  bool SendThroughRelay(uint32_t relay_ip, uint16_t relay_port, uint32_t user_id, const void* data,
                        int32_t length) override {
    const auto relay = impl_->neighbourhood().relay_client();
    return relay && relay->SendToUser({relay_ip, relay_port}, user_id, Bytes(data, length));
  }
  NetworkError SendHttpRequest(const std::string& url, bool get, int32_t* http_status, void* reply,
                               int32_t* reply_length, int32_t timeout_ms, const HttpUpload* upload,
                               const HttpPairs& parameters, const HttpPairs& headers,
                               nettrans::HttpStreamReceiver* observer, const void* data,
                               int32_t length, uint64_t session_id, bool keep_alive,
                               UrlChangedFn url_changed, void* context) override {
    return impl_->url_requester().SendHttpRequest(
        {url, get, keep_alive, parameters, headers, Bytes(data, length), upload, observer,
         session_id, timeout_ms},
        http_status, reply, reply_length, url_changed, context);
  }
  void SetHttpResultCallback(TryCountsCallback callback) override {
    impl_->SetTryCountsCallback(std::move(callback));
  }
  NetworkError NonblockingCUrlGet(const std::string& url, int32_t body_mode,
                                  const HttpPairs& headers, HttpCompletion completion) override {
    return impl_->http_stacks().NonblockingCUrlGet(url, body_mode, headers, std::move(completion));
  }
  NetworkError NonblockingCUrlPost(const std::string& url, const HttpPairs& fields,
                                   const HttpPairs& headers, int32_t body_mode,
                                   HttpCompletion completion) override {
    return impl_->http_stacks().NonblockingCUrlPost(url, fields, headers, body_mode,
                                                    std::move(completion));
  }
  NetworkError NonblockingCUrlPostData(const std::string& url, const HttpPairs& headers,
                                       const void* data, int32_t length, int32_t body_mode,
                                       HttpCompletion completion) override {
    return impl_->http_stacks().NonblockingCUrlPostData(url, headers, Bytes(data, length),
                                                        body_mode, std::move(completion));
  }
  NetworkError HttpStreamDownload(const std::string& url, int32_t method, int32_t body_mode,
                                  const HttpPairs& headers, HttpStreamNotify* notify) override {
    return impl_->http_stacks().HttpStreamDownload(url, method, body_mode, headers, notify);
  }
  void StopRequest(uint64_t request_id) override { impl_->http_stacks().StopRequest(request_id); }
  void SetHttpObserver(IHttpQualityObserver* observer) override {
    impl_->http_stacks().SetHttpObserver(observer);
  }
  void SetRegistryStore(IRegistryStore* store) override {
    impl_->http_stacks().SetRegistryStore(store);
  }
  void SetUserID(uint32_t user_id) override { impl_->serials().set_user_id(user_id); }
  uint32_t GetUserID() override { return impl_->serials().user_id(); }
  int32_t GetServerCount(int32_t command_id) override {
    return impl_->servers().GetServerCount(command_id);
  }
  int32_t GetTryCount(int32_t command_id) override {
    return impl_->planner().GetTryCount(command_id);
  }
  ZNatType GetNatType() override { return impl_->own().nat_type(); }
  void SetNatType(int32_t type) override { impl_->SetNatType(type); }
  ZNatType DetectNatType() override {
    return impl_->neighbourhood().nat_detector().DetectNatType();
  }
  int32_t GetConnectType() override { return impl_->connect_type(); }
  void GetCallStatistics(CallStatistics* out) override {
    if (out) *out = impl_->diagnostics().GetCallStatistics(impl_->connect_type());
  }
  void SetClientVersion(int32_t version) override { impl_->set_client_version(version); }
  int32_t GetClientVersion() override { return impl_->client_version(); }
  uint32_t GetLocalIP() override { return impl_->own().local_address().ip; }
  int32_t GetLocalPort() override { return impl_->local_port(); }
  uint32_t GetPeerIP() override { return impl_->own().peer_address().ip; }
  int32_t GetPeerPort() override { return impl_->own().peer_address().port; }
  int32_t GetUdpUPnPPort() override {
    return impl_->neighbourhood().upnp_helper().result().udp_port;
  }
  int32_t GetTcpUPnPPort() override {
    return impl_->neighbourhood().upnp_helper().result().tcp_port;
  }
  bool GetMacAddress(uint8_t out[6]) override {
    std::ranges::copy(impl_->own().mac_address(), out);
    return true;
  }
  uint32_t GetServerTime() override { return impl_->servers().GetServerTime(); }
  void SetUserInfo(const UserInfo& info) override { impl_->neighbourhood().SetUserInfo(info); }
  int32_t GetUserNatType() override { return impl_->own().user_info().natType; }
  int32_t StringChecksum(const std::wstring& text) override {
    std::wstring counted;
    for (wchar_t c : text) {
      if (c != L' ' && c != L'-') counted += c;
    }
    const std::string bytes = base::SysWideToMultiByte(base::ToLowerASCII(counted), 936);
    return Sum(Bytes(bytes.data(), static_cast<int32_t>(bytes.size())));
  }
  int32_t ByteChecksum(const void* data, int32_t count) override { return Sum(Bytes(data, count)); }
  int32_t SetTransmissionOverride(int32_t value) override {
    zenmo_network::detail::SetTransmissionOverride(value);
    return value;
  }
  void TakeIpRequestStats(IpRequestStats* out) override {
    if (const auto relay = impl_->neighbourhood().relay_client()) *out = relay->TakeStats();
  }
  int32_t GetHttpSocketCount() override { return impl_->http_client().connecting_count(); }
  void SetCheckConnectivity(bool check) override {
    impl_->diagnostics().connectivity().SetCheckConnectivity(check);
  }
  void WriteConnectivityFile() override { impl_->WriteConnectivityFile(); }
  void MarkStartTime() override { impl_->MarkStartTime(); }
  base::TimeTicks GetStartTime() override { return impl_->start_time(); }
  bool IsStartTimeMarked() override { return impl_->is_start_time_marked(); }
  std::string GetUnansweredServers() override {
    std::vector<std::string> objects;
    for (const UnansweredTarget& target :
         impl_->diagnostics().unanswered().GetUnansweredServers()) {
      objects.push_back(base::StringPrintf(R"({"connectType":%d,"ip":%u,"port":%d})",
                                           target.by_http, target.address.ip, target.address.port));
    }
    return JsonArray(objects);
  }
  std::string GetServerInfos(int32_t filter_id, int32_t command_id) override {
    std::vector<std::string> objects;
    for (const ServerEntry& server : impl_->planner().GetServersForCommand(filter_id, command_id)) {
      if (const uint32_t ip = zenmo::StringToSockAddr(server.host)) {
        objects.push_back(base::StringPrintf(R"({"ip":%u,"port":%d})", ip, server.udpPort));
      }
    }
    return JsonArray(objects);
  }
  bool GetSeafileServers(int32_t command_id, uint32_t filter_id, uint32_t* index,
                         std::vector<ServerEntry>* servers, int32_t* first_timeout_ms) override {
    if (!index || !servers || !first_timeout_ms) return false;
    servers->clear();
    impl_->seafile().GetServersInfo(command_id, filter_id, index, servers, first_timeout_ms);
    return true;
  }
  bool ResolveUrlHost(const std::string& host, uint16_t http_port, uint16_t https_port,
                      std::vector<ServerEntry>* servers, int32_t* update_interval) override {
    if (update_interval) *update_interval = impl_->servers().update_interval();
    if (!servers) return false;
    *servers = impl_->servers().ResolveUrlHost(host, http_port, https_port);
    return true;
  }
  int32_t GetTransmissionType(int32_t command_id, int32_t length) override {
    return TransmissionTypeOf(command_id, length);
  }
  int32_t GetCommandClass(int32_t command_id) override { return ClassOfCommand(command_id); }
  void StartNatCheck(uint32_t server_ip, uint16_t server_port,
                     INatCheckObserver* observer) override {
    impl_->neighbourhood().nat_checker().StartNatCheck({server_ip, server_port}, observer);
  }

 private:
  const NetworkImplHandle impl_;
};

}  // namespace

scoped_refptr<INetwork> NewNetworkInstance(int32_t client_version, const std::string& machine_id) {
  return zenmo::Make<NetworkInstance>(client_version, machine_id);
}

}  // namespace zenmo_network::detail
