/*
 * Checks known pairs of volumes in both directions, and that a negative one throws.
 */
#include "playcore/common/volume_conversion.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace playcore {
namespace {

TEST(VolumeConversion, GoesBothWays) {
  const struct {
    int linear, attenuation;
  } cases[] = {{0, -10000}, {1, -8000}, {100, -4000}, {1000, -2000}, {5000, -602}, {10000, 0}};
  for (const auto& c : cases) {
    EXPECT_EQ(LinearToDirectShowVolume(c.linear), c.attenuation);
    // The tolerance is for rounding: -602 comes back as about 5000.3, and -10000 as 0.1, which
    // becomes 0.
    EXPECT_NEAR(DirectShowToLinearVolume(c.attenuation), c.linear, 1);
  }
  EXPECT_THROW(LinearToDirectShowVolume(-1), std::range_error);
}

}  // namespace
}  // namespace playcore
