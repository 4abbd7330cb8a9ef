// What a host hears of the network without a question: retry counts, the outcome of each
// HTTP attempt, the NAT type and the measured bandwidth.
//
// The core tells these to the service, which hands them to every session: it doesn't know for whom
// it works.
#pragma once

#include <vector>

#include "peerhost/commands/topic.h"

namespace transfer {

class NetworkNotices final : public Topic {
 public:
  using Topic::Topic;

  // Answered by one kNatTypeFound: NT_UNKNOWN when the core can't tell. Of several checks at a
  // time, the latest one's result counts for all.
  void StartNatCheck(const Request& request);
  void OnNatTypeFound(zenmo_network::ZNatType type);

  // The figure of a bandwidth test that has ended, -1 for none.
  void NotifyUploadBandwidth(int32_t figure);
  void NotifyDownloadBandwidth(int32_t figure);

  void SendCommandRetryCounts(bool result, const std::vector<int32_t>& counts);
  void SendHttpRequestReport(const zenmo_network::NetQualityStatData& quality);

 private:
  void SendBandwidth(std::string_view key, int32_t figure);

  int nat_checks_ = 0;  // without their answer
};

}  // namespace transfer
