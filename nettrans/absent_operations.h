// The operations of INetwork whose parts this library hasn't got yet:
// diagnostics and the choice of resource servers.
// They do nothing and say so. Each part that arrives takes its lines from here.
#pragma once

#include "nettrans/include/network.h"

namespace zenmo_network::detail {

class AbsentOperations : public INetwork {
 public:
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
