// What a host hears of the network without a question: retry counts, the outcome of each
// HTTP attempt, the NAT type and the measured bandwidth.
//
// The core has one callback for each of the first three: the session that set it last has it.
#pragma once

#include <vector>

#include "peerhost/commands/topic.h"

namespace transfer {

class NetworkNotices final : public Topic {
 public:
  explicit NetworkNotices(SessionContext* session);

  void Init() override;

  // A check that ends is told by kNatTypeFound.
  void StartNatCheck(const Request& request);

  // The figure of a bandwidth test that has ended, -1 for none.
  void NotifyUploadBandwidth(int32_t figure);
  void NotifyDownloadBandwidth(int32_t figure);

 private:
  void SendBandwidth(std::string_view key, int32_t figure);
  void SendNatType(zenmo_network::ZNatType type);
  void SendCommandRetryCounts(bool result, const std::vector<int32_t>& counts);
  void SendHttpRequestReport(const zenmo_network::NetQualityStatData& quality);

  scoped_refptr<INatCheckObserver> nat_observer_;  // since the first check
};

}  // namespace transfer
