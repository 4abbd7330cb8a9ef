// The operations of INetwork whose parts this library hasn't got yet: HTTP,
// diagnostics and the choice of resource servers.
// They do nothing and say so. Each part that arrives takes its lines from here.
#pragma once

#include "nettrans/include/network.h"

namespace zenmo_network::detail {

class AbsentOperations : public INetwork {
 public:
  NetworkError NonblockingHttpGet(const std::string&, const HttpPairs&, int32_t,
                                  HttpCompletion) override {
    return NetworkError::kNotRunning;
  }
  NetworkError NonblockingHttpPost(const std::string&, const HttpPairs&, const HttpPairs&,
                                   const void*, int32_t, int32_t, HttpCompletion) override {
    return NetworkError::kNotRunning;
  }
  NetworkError NonblockingHttpRequest(const std::string&, bool, bool, const HttpPairs&,
                                      const HttpPairs&, const std::string&, const HttpUpload*,
                                      int32_t, nettrans::HttpStreamReceiver*, uint64_t,
                                      HttpCompletion) override {
    return NetworkError::kNotRunning;
  }
  NetworkError NonblockingHttpWithHostPort(int32_t, bool, bool, uint64_t, const void*, int32_t,
                                           int32_t, const std::string&,
                                           CommandCompletion) override {
    return NetworkError::kNotRunning;
  }
  NetworkError NonblockingHttpByCommand(int32_t, int32_t, bool, uint64_t, const void*, int32_t,
                                        int32_t, CommandCompletion) override {
    return NetworkError::kNotRunning;
  }
  NetworkError SendHttpRequest(const std::string&, bool, int32_t*, void*, int32_t*, int32_t,
                               const HttpUpload*, const HttpPairs&, const HttpPairs&,
                               nettrans::HttpStreamReceiver*, const void*, int32_t, uint64_t, bool,
                               UrlChangedFn, void*) override {
    return NetworkError::kNotRunning;
  }
  int32_t GetHttpSocketCount() override { return 0; }

  int32_t GetNetworkAliveState() override { return 0; }
  int32_t GetUdpUPnPPort() override { return 0; }
  int32_t GetTcpUPnPPort() override { return 0; }

  void GetCallStatistics(CallStatistics*) override {}
  uint32_t GetServerTime() override { return 0; }
  void SetCheckConnectivity(bool) override {}
  void WriteConnectivityFile() override {}
  std::string GetUnansweredServers() override { return "[]\n"; }
  std::string GetServerInfos(int32_t, int32_t) override { return "[]\n"; }
  bool GetSeafileServers(int32_t, uint32_t, uint32_t*, std::vector<ServerEntry>*,
                         int32_t*) override {
    return false;
  }
};

}  // namespace zenmo_network::detail
