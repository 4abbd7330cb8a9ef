#include "nettrans/file_transport/keys/key_request_pacing.h"

#include <gtest/gtest.h>

namespace zenmo_p2p {
namespace {

base::TimeTicks At(int ms) { return base::TimeTicks() + base::TimeDelta::FromMilliseconds(ms); }

TEST(KeyRequestPacing, AsksForAllKeysEveryThreeSecondsAndGivesUpAfterTen) {
  const struct {
    const char* what;
    std::vector<int> attempts, requests;
  } cases[] = {
      {"refused attempts don't count",
       {0, 1, 2999, 3000, 5999, 6500, 9499, 9999},
       {0, 3000, 6500, 9999}},
      {"ten seconds from the first attempt", {50'000, 53'000, 60'001, 900'000}, {50'000, 53'000}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    KeyRequestPacing pacing;
    std::vector<int> requests;
    for (int ms : c.attempts) {
      if (pacing.MayAskForAll(At(ms))) requests.push_back(ms);
    }
    EXPECT_EQ(requests, c.requests);
  }
}

TEST(KeyRequestPacing, SpacesEachIdByItself) {
  KeyRequestPacing pacing;
  EXPECT_TRUE(pacing.MayAskFor(7, At(0)));
  EXPECT_TRUE(pacing.MayAskForAll(At(0)));
  EXPECT_TRUE(pacing.MayAskFor(8, At(1000)));
  EXPECT_FALSE(pacing.MayAskFor(7, At(2999)));
  EXPECT_TRUE(pacing.MayAskFor(7, At(3000)));
  EXPECT_FALSE(pacing.MayAskFor(8, At(3000)));
  EXPECT_TRUE(pacing.MayAskFor(8, At(60'000)));
}

TEST(KeyRequestPacing, ForgetsIdsWhoseTimeIsOver) {
  KeyRequestPacing pacing;
  for (int id = 0; id < 20'000; ++id) ASSERT_TRUE(pacing.MayAskFor(id, At(id)));
  EXPECT_EQ(pacing.remembered_ids(), 3000u);
}

}  // namespace
}  // namespace zenmo_p2p
