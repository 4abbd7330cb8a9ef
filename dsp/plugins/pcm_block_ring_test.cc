/*
 * Checks that peaks follow channel 0 alone and start afresh when a block is reused.
 */
#include "dsp/plugins/pcm_block_ring.h"

#include <gtest/gtest.h>

namespace dsp {
namespace {

TEST(PCMBlockRing, RecordsThePeaksOfTheFirstChannel) {
  const float samples[] = {0.5f, 9, -0.25f, -9, 0.125f, 9};
  PCMBlockRing ring;
  ring.Resize(1);
  for (int pass = 0; pass < 2; ++pass) {
    // The second pass leaves out the frame with 0.5, so a stale maximum would show.
    ring.Push(samples + 2 * pass, 2, 3 - pass, 0, true);
    EXPECT_EQ(ring.blocks()[0].peak_maximum, pass == 0 ? 0.5f : 0.125f);
    EXPECT_EQ(ring.blocks()[0].peak_minimum, -0.25f);
  }
}

}  // namespace
}  // namespace dsp
