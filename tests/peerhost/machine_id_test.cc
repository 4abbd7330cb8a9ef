// The id under which the network core knows this machine.
#include <gmock/gmock.h>

#include "tests/peerhost/service_process.h"

namespace transfer {
namespace {

// What the core is told before its first object is made.
std::string FirstWordsToTheCore() {
  ServiceProcess service(R"({"results":{"CreateNetworkInstance":-2147467259}})");
  EXPECT_EQ(service.WaitForExitCode(), 0);
  return service.CoreLog();
}

TEST(Service, HandsTheCoreTheSameMachineIdAtEveryStart) {
  const std::string first = FirstWordsToTheCore();
  EXPECT_THAT(first, testing::MatchesRegex("version 1010\nmachine [0-9a-f]{32}\n"));
  EXPECT_EQ(FirstWordsToTheCore(), first);
}

}  // namespace
}  // namespace transfer
