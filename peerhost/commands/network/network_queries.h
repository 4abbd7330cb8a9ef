// What a host asks about the core's place in the network, and the connectivity switch.
//
// Only a request with a "serialID" is answered. Addresses are signed integers in network
// byte order, but for those inside "infos", which stay as the core writes them.
#pragma once

#include "peerhost/commands/topic.h"

namespace transfer {

class NetworkQueries final : public Topic {
 public:
  using Topic::Topic;

  void ReportNatType(const Request& request);
  void ReportPublicAddress(const Request& request);
  void ReportConnectType(const Request& request);
  void ReportUPnPPorts(const Request& request);
  void ReportBandwidth(const Request& request);
  // The microseconds since a message last arrived, or since the core was first started.
  void ReportStartInterval(const Request& request);

  // Despite its name it lists the servers that have stayed silent.
  void ReportAnsweredServers(const Request& request);
  void ReportServerInfos(const Request& request);
  // Where a URL's host can be reached; answered by kHostMap.
  void QueryHostMap(const Request& request);

  void SetCheckConnectivity(const Request& request);
  void WriteConnectivityFile(const Request& request);

 private:
  void SendInfos(base::DictionaryValue reply, const std::string& json);
};

}  // namespace transfer
