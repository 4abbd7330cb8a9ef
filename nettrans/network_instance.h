// The network object that a program holds.
#pragma once

#include "common/unknown.h"
#include "nettrans/include/network.h"

namespace zenmo_network::detail {

// Each operation goes to the object behind it, which lives on while a layer of
// this library holds it.
class NetworkInstance : public zenmo::Implements<INetwork> {
 public:
  NetworkInstance(int32_t client_version, const std::string& machine_id);

  NetworkImplHandle GetNetworkImpl() override { return impl_; }
  void GetConfig(NetworkConfig* config) override;
  bool SetConfig(const NetworkConfig& config) override;
  void GetProxy(TProxy* proxy) override;
  bool SetProxy(const TProxy& proxy) override;
  void SetForceTransfer(bool) override {}  // nobody asks for it
  int32_t TestProxy(const TProxy& proxy, int32_t timeout_ms) override;
  void SetStatusChangedCallback(StatusChangedFn fn, void* context) override;
  bool Start() override;
  void RequestStop() override;
  void Stop() override;
  bool IsStarted() override;
  int32_t GetNetworkAliveState() override;
  bool IsUdpAvailable() override;
  int32_t SetDefaultTimeout(int32_t timeout_ms) override;
  int32_t GetDefaultTimeout() override;
  uint64_t NewSerialID() override;
  NetworkError ResolveHost(const std::string& host, ResolveCompletion completion) override;
  NetworkError SendCommandAndWait(int32_t filter_id, int32_t command_id, const void* data,
                                  int32_t length, void* reply, int32_t* reply_length,
                                  int32_t timeout_ms) override;
  NetworkError SendCommand(int32_t filter_id, int32_t command_id, uint64_t serial, const void* data,
                           int32_t length, int32_t timeout_ms,
                           CommandCompletion completion) override;
  NetworkError NonblockingHttpGet(const std::string& url, const HttpPairs& headers,
                                  int32_t timeout_ms, HttpCompletion completion) override;
  NetworkError NonblockingHttpPost(const std::string& url, const HttpPairs& parameters,
                                   const HttpPairs& headers, const void* body, int32_t length,
                                   int32_t timeout_ms, HttpCompletion completion) override;
  NetworkError NonblockingHttpRequest(const std::string& url, bool get, bool keep_alive,
                                      const HttpPairs& parameters, const HttpPairs& headers,
                                      const std::string& body, const HttpUpload* upload,
                                      int32_t timeout_ms, nettrans::HttpStreamReceiver* observer,
                                      uint64_t session_id, HttpCompletion completion) override;
  NetworkError NonblockingHttpWithHostPort(int32_t port, bool get, bool keep_alive, uint64_t serial,
                                           const void* data, int32_t length, int32_t timeout_ms,
                                           const std::string& host,
                                           CommandCompletion completion) override;
  NetworkError NonblockingHttpByCommand(int32_t filter_id, int32_t command_id, bool get,
                                        uint64_t serial, const void* data, int32_t length,
                                        int32_t timeout_ms, CommandCompletion completion) override;
  NetworkError SendCommandWithSerial(int32_t filter_id, int32_t command_id, const void* data,
                                     int32_t length, uint64_t serial, int32_t timeout_ms,
                                     int32_t attempt_index) override;
  NetworkError SendCommandToAddress(uint32_t ip, uint16_t port, int32_t command_id,
                                    const void* data, int32_t length, uint64_t serial,
                                    int32_t timeout_ms, int32_t attempt_index) override;
  void CancelCommand(uint64_t serial) override;
  bool TakeCommandReply(uint64_t serial, void* buffer, int32_t* length) override;
  NetworkError PostToFirstServer(int32_t filter_id, int32_t command_id, const void* data,
                                 int32_t length, uint32_t* ip, int32_t* port) override;
  void AddReplyObserver(int32_t command_id, ReplyObserverFn fn, void* context) override;
  void RemoveReplyObserver(int32_t command_id, ReplyObserverFn fn, void* context) override;
  bool Post(uint32_t type_or_command, uint32_t ip, uint16_t port, uint64_t serial, const void* data,
            int32_t length, int32_t ignored, const TProxy* proxy, bool force_udp) override;
  bool PostToServer(int32_t filter_id, int32_t command_id, const void* data, int32_t length,
                    int32_t index, int32_t preferred_transport, int32_t* used_transport) override;
  bool PostToServerAuto(int32_t filter_id, int32_t command_id, const void* data, int32_t length,
                        int32_t kind) override;
  void AddReceiver(int32_t command_id, CommandReceiverFn fn, void* context) override;
  void RemoveReceiver(int32_t command_id, CommandReceiverFn fn, void* context) override;
  bool SendThroughRelay(uint32_t relay_ip, uint16_t relay_port, uint32_t user_id, const void* data,
                        int32_t length) override;
  NetworkError SendHttpRequest(const std::string& url, bool get, int32_t* http_status, void* reply,
                               int32_t* reply_length, int32_t timeout_ms, const HttpUpload* upload,
                               const HttpPairs& parameters, const HttpPairs& headers,
                               nettrans::HttpStreamReceiver* observer, const void* data,
                               int32_t length, uint64_t session_id, bool keep_alive,
                               UrlChangedFn url_changed, void* context) override;
  void SetHttpResultCallback(TryCountsCallback callback) override;
  NetworkError NonblockingCUrlGet(const std::string& url, int32_t body_mode,
                                  const HttpPairs& headers, HttpCompletion completion) override;
  NetworkError NonblockingCUrlPost(const std::string& url, const HttpPairs& fields,
                                   const HttpPairs& headers, int32_t body_mode,
                                   HttpCompletion completion) override;
  NetworkError NonblockingCUrlPostData(const std::string& url, const HttpPairs& headers,
                                       const void* data, int32_t length, int32_t body_mode,
                                       HttpCompletion completion) override;
  NetworkError HttpStreamDownload(const std::string& url, int32_t method, int32_t body_mode,
                                  const HttpPairs& headers, HttpStreamNotify* notify) override;
  void StopRequest(uint64_t request_id) override;
  void SetHttpObserver(IHttpQualityObserver* observer) override;
  void SetRegistryStore(IRegistryStore* store) override;
  void SetUserID(uint32_t user_id) override;
  uint32_t GetUserID() override;
  int32_t GetServerCount(int32_t command_id) override;
  int32_t GetTryCount(int32_t command_id) override;
  ZNatType GetNatType() override;
  void SetNatType(int32_t type) override;
  ZNatType DetectNatType() override;
  int32_t GetConnectType() override;
  void GetCallStatistics(CallStatistics* out) override;
  void SetClientVersion(int32_t version) override;
  int32_t GetClientVersion() override;
  uint32_t GetLocalIP() override;
  int32_t GetLocalPort() override;
  uint32_t GetPeerIP() override;
  int32_t GetPeerPort() override;
  int32_t GetUdpUPnPPort() override;
  int32_t GetTcpUPnPPort() override;
  bool GetMacAddress(uint8_t out[6]) override;
  uint32_t GetServerTime() override;
  void SetUserInfo(const UserInfo& info) override;
  int32_t GetUserNatType() override;
  int32_t StringChecksum(const std::wstring& text) override;
  int32_t ByteChecksum(const void* data, int32_t count) override;
  int32_t SetTransmissionOverride(int32_t value) override;
  void TakeIpRequestStats(IpRequestStats* out) override;
  int32_t GetHttpSocketCount() override;
  void SetCheckConnectivity(bool check) override;
  void WriteConnectivityFile() override;
  void MarkStartTime() override;
  base::TimeTicks GetStartTime() override;
  bool IsStartTimeMarked() override;
  std::string GetUnansweredServers() override;
  std::string GetServerInfos(int32_t filter_id, int32_t command_id) override;
  bool GetSeafileServers(int32_t command_id, uint32_t filter_id, uint32_t* index,
                         std::vector<ServerEntry>* servers, int32_t* first_timeout_ms) override;
  bool ResolveUrlHost(const std::string& host, uint16_t http_port, uint16_t https_port,
                      std::vector<ServerEntry>* servers, int32_t* update_interval) override;
  int32_t GetTransmissionType(int32_t command_id, int32_t length) override;
  int32_t GetCommandClass(int32_t command_id) override;
  void StartNatCheck(uint32_t server_ip, uint16_t server_port,
                     INatCheckObserver* observer) override;

 private:
  const NetworkImplHandle impl_;
};

}  // namespace zenmo_network::detail
