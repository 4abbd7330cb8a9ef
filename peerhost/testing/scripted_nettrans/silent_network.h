// A network object that does nothing and answers 0, false or nothing. Tests fill in
// what they need.
#pragma once

#include "common/unknown.h"
#include "nettrans/include/network.h"

namespace zenmo_network {

class SilentNetwork : public zenmo::Implements<INetwork> {
 public:
  NetworkImplHandle GetNetworkImpl() override { return {}; }
  void GetConfig(NetworkConfig*) override {}
  bool SetConfig(const NetworkConfig&) override { return {}; }
  void GetProxy(TProxy*) override {}
  bool SetProxy(const TProxy&) override { return {}; }
  void SetForceTransfer(bool) override {}
  int32_t TestProxy(const TProxy&, int32_t) override { return {}; }
  void SetStatusChangedCallback(StatusChangedFn, void*) override {}
  bool Start() override { return {}; }
  void RequestStop() override {}
  void Stop() override {}
  bool IsStarted() override { return {}; }
  int32_t GetNetworkAliveState() override { return {}; }
  bool IsUdpAvailable() override { return {}; }
  int32_t SetDefaultTimeout(int32_t) override { return {}; }
  int32_t GetDefaultTimeout() override { return {}; }
  uint64_t NewSerialID() override { return {}; }
  NetworkError ResolveHost(const std::string&, ResolveCompletion) override { return {}; }
  NetworkError SendCommandAndWait(int32_t, int32_t, const void*, int32_t, void*, int32_t*,
                                  int32_t) override {
    return {};
  }
  NetworkError SendCommand(int32_t, int32_t, uint64_t, const void*, int32_t, int32_t,
                           CommandCompletion) override {
    return {};
  }
  NetworkError NonblockingHttpGet(const std::string&, const HttpPairs&, int32_t,
                                  HttpCompletion) override {
    return {};
  }
  NetworkError NonblockingHttpPost(const std::string&, const HttpPairs&, const HttpPairs&,
                                   const void*, int32_t, int32_t, HttpCompletion) override {
    return {};
  }
  NetworkError NonblockingHttpRequest(const std::string&, bool, bool, const HttpPairs&,
                                      const HttpPairs&, const std::string&, const HttpUpload*,
                                      int32_t, nettrans::HttpStreamReceiver*, uint64_t,
                                      HttpCompletion) override {
    return {};
  }
  NetworkError NonblockingHttpWithHostPort(int32_t, bool, bool, uint64_t, const void*, int32_t,
                                           int32_t, const std::string&,
                                           CommandCompletion) override {
    return {};
  }
  NetworkError NonblockingHttpByCommand(int32_t, int32_t, bool, uint64_t, const void*, int32_t,
                                        int32_t, CommandCompletion) override {
    return {};
  }
  NetworkError SendCommandWithSerial(int32_t, int32_t, const void*, int32_t, uint64_t, int32_t,
                                     int32_t) override {
    return {};
  }
  NetworkError SendCommandToAddress(uint32_t, uint16_t, int32_t, const void*, int32_t, uint64_t,
                                    int32_t, int32_t) override {
    return {};
  }
  void CancelCommand(uint64_t) override {}
  bool TakeCommandReply(uint64_t, void*, int32_t*) override { return {}; }
  NetworkError PostToFirstServer(int32_t, int32_t, const void*, int32_t, uint32_t*,
                                 int32_t*) override {
    return {};
  }
  void AddReplyObserver(int32_t, ReplyObserverFn, void*) override {}
  void RemoveReplyObserver(int32_t, ReplyObserverFn, void*) override {}
  bool Post(uint32_t, uint32_t, uint16_t, uint64_t, const void*, int32_t, int32_t, const TProxy*,
            bool) override {
    return {};
  }
  bool PostToServer(int32_t, int32_t, const void*, int32_t, int32_t, int32_t, int32_t*) override {
    return {};
  }
  bool PostToServerAuto(int32_t, int32_t, const void*, int32_t, int32_t) override { return {}; }
  void AddReceiver(int32_t, CommandReceiverFn, void*) override {}
  void RemoveReceiver(int32_t, CommandReceiverFn, void*) override {}
  bool SendThroughRelay(uint32_t, uint16_t, uint32_t, const void*, int32_t) override { return {}; }
  NetworkError SendHttpRequest(const std::string&, bool, int32_t*, void*, int32_t*, int32_t,
                               const HttpUpload*, const HttpPairs&, const HttpPairs&,
                               nettrans::HttpStreamReceiver*, const void*, int32_t, uint64_t, bool,
                               UrlChangedFn, void*) override {
    return {};
  }
  void SetHttpResultCallback(TryCountsCallback) override {}
  NetworkError NonblockingCUrlGet(const std::string&, int32_t, const HttpPairs&,
                                  HttpCompletion) override {
    return {};
  }
  NetworkError NonblockingCUrlPost(const std::string&, const HttpPairs&, const HttpPairs&, int32_t,
                                   HttpCompletion) override {
    return {};
  }
  NetworkError NonblockingCUrlPostData(const std::string&, const HttpPairs&, const void*, int32_t,
                                       int32_t, HttpCompletion) override {
    return {};
  }
  NetworkError HttpStreamDownload(const std::string&, int32_t, int32_t, const HttpPairs&,
                                  HttpStreamNotify*) override {
    return {};
  }
  void StopRequest(uint64_t) override {}
  void SetHttpObserver(IHttpQualityObserver*) override {}
  void SetUserID(uint32_t) override {}
  uint32_t GetUserID() override { return {}; }
  int32_t GetServerCount(int32_t) override { return {}; }
  int32_t GetTryCount(int32_t) override { return {}; }
  ZNatType GetNatType() override { return {}; }
  void SetNatType(int32_t) override {}
  ZNatType DetectNatType() override { return {}; }
  int32_t GetConnectType() override { return {}; }
  void GetCallStatistics(CallStatistics*) override {}
  void SetClientVersion(int32_t) override {}
  int32_t GetClientVersion() override { return {}; }
  uint32_t GetLocalIP() override { return {}; }
  int32_t GetLocalPort() override { return {}; }
  uint32_t GetPeerIP() override { return {}; }
  int32_t GetPeerPort() override { return {}; }
  int32_t GetUdpUPnPPort() override { return {}; }
  int32_t GetTcpUPnPPort() override { return {}; }
  bool GetMacAddress(uint8_t*) override { return {}; }
  uint32_t GetServerTime() override { return {}; }
  void SetUserInfo(const UserInfo&) override {}
  int32_t GetUserNatType() override { return {}; }
  int32_t StringChecksum(const std::wstring&) override { return {}; }
  int32_t ByteChecksum(const void*, int32_t) override { return {}; }
  int32_t SetTransmissionOverride(int32_t) override { return {}; }
  void TakeIpRequestStats(IpRequestStats*) override {}
  int32_t GetHttpSocketCount() override { return {}; }
  void SetCheckConnectivity(bool) override {}
  void WriteConnectivityFile() override {}
  void MarkStartTime() override {}
  base::TimeTicks GetStartTime() override { return {}; }
  bool IsStartTimeMarked() override { return {}; }
  std::string GetUnansweredServers() override { return {}; }
  std::string GetServerInfos(int32_t, int32_t) override { return {}; }
  void SetRegistryStore(IRegistryStore*) override {}
  bool GetSeafileServers(int32_t, uint32_t, uint32_t*, std::vector<ServerEntry>*,
                         int32_t*) override {
    return {};
  }
  bool ResolveUrlHost(const std::string&, uint16_t, uint16_t, std::vector<ServerEntry>*,
                      int32_t*) override {
    return {};
  }
  int32_t GetTransmissionType(int32_t, int32_t) override { return {}; }
  int32_t GetCommandClass(int32_t) override { return {}; }
  void StartNatCheck(uint32_t, uint16_t, INatCheckObserver*) override {}
};

}  // namespace zenmo_network
