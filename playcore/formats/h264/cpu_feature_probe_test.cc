/*
 * Feeds made-up CPUID answers to DetectCpu and compares the flags it derives.
 */
#include "playcore/formats/h264/cpu_feature_probe.h"

#include <gtest/gtest.h>

#include <cstring>

namespace playcore {
namespace {

TEST(CpuFeatureProbe, GivesEachMakerItsOwnFlags) {
  const struct {
    const char* maker;
    uint32_t highest_leaf;
    int32_t features;
  } cases[] = {{"GenuineIntel", 1, 0xD9},
               {"AuthenticAMD", 1, 0x5F},
               {"SomebodyElse", 1, 0x59},
               {"GenuineIntel", 0, 0}};
  for (const auto& c : cases) {
    uint32_t text[3];
    std::memcpy(text, c.maker, sizeof(text));
    const auto claims_all = [&](uint32_t leaf) -> std::array<uint32_t, 4> {
      // The middle letters belong in EDX, the last register, hence text[2] before text[1].
      if (leaf == 0) return {c.highest_leaf, text[0], text[2], text[1]};
      // With every bit set, only the maker and the highest leaf can make a difference.
      return {~0u, ~0u, ~0u, ~0u};
    };
    EXPECT_EQ(CpuFeatureProbe::DetectCpu(claims_all).features, c.features) << c.maker;
  }
}

}  // namespace
}  // namespace playcore
