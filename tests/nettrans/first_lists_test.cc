// What a program hears when the first server lists of its process are there.
#include <gmock/gmock.h>

#include <future>

#include "tests/nettrans/network_host.h"

namespace nettrans_testing {
namespace {

TEST(FirstLists, TellThatTheNetworkIsReadyAndHowOftenCommandsAreTried) {
  NetworkHost host("ready",
                   OneService(8, {{{"10.0.0.1", "", 7000, 0, 0}}, {{"10.0.0.2", "", 7000, 0, 0}}}));
  std::vector<int32_t> statuses;
  host.network->SetStatusChangedCallback(
      [](void* context, int32_t status) {
        static_cast<std::vector<int32_t>*>(context)->push_back(status);
      },
      &statuses);
  std::promise<std::vector<int32_t>> counts;
  host.network->SetHttpResultCallback(
      [&](bool, const std::vector<int32_t>& try_counts) { counts.set_value(try_counts); });
  host.Start();

  auto future = counts.get_future();
  ASSERT_EQ(future.wait_for(std::chrono::seconds(10)), std::future_status::ready);
  // The counts are indexed by command, here 0 to 180. Only command 3 has one, the same 6 that
  // GetTryCount(3) returns.
  std::vector<int32_t> expected(181);
  expected[3] = 6;
  EXPECT_EQ(future.get(), expected);
  EXPECT_EQ(host.network->GetTryCount(3), 6);
  // The callback fills a plain vector, so it is read after the stop and not while the network
  // runs.
  host.network->Stop();
  EXPECT_THAT(statuses, testing::ElementsAre(zenmo_network::kNetworkReady));

  // A second start in the same process adds no status. It must not report the counts again either,
  // as a promise throws when it is set twice.
  host.Start();
  host.network->Stop();
  EXPECT_EQ(statuses.size(), 1u);
}

}  // namespace
}  // namespace nettrans_testing
