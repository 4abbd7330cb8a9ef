#include "peerhost/net_detect/download/download_detector.h"

#include <gtest/gtest.h>

#include "peerhost/testing/scripted_nettrans/silent_network.h"

namespace zenmo_network::detail {
namespace {

struct NetworkWithoutNames : SilentNetwork {
  bool GetSeafileServers(int32_t, uint32_t, uint32_t*, std::vector<ServerEntry>* servers,
                         int32_t*) override {
    servers->push_back({{"lookup.invalid", "", 1000, 80, 0}});
    return true;
  }
  zenmo::NetworkError ResolveHost(const std::string&, ResolveCompletion completion) override {
    ++lookups;
    completion(0xFFFFFFFF);
    return zenmo::NetworkError::kOk;
  }

  int lookups = 0;
};

TEST(DownloadDetector, LosesNoTimeOnAServerWhoseNameIsUnknown) {
  const auto network = zenmo::Make<NetworkWithoutNames>();
  const base::TimeTicks start = base::TimeTicks::Now();
  EXPECT_FALSE(DownloadDetector(network, {}, 0, nullptr, {}).Run());
  EXPECT_EQ(network->lookups, 1);
  EXPECT_LT((base::TimeTicks::Now() - start).InMilliseconds(), kUdpLookupTimeoutMs);
}

}  // namespace
}  // namespace zenmo_network::detail
