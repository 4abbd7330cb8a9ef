/*
 * Checks the all-or-nothing pop, the partial pop, and that samples survive a change of buffer in
 * order.
 */
#include "dsp/engine/sample_fifo.h"

#include <gtest/gtest.h>

#include <vector>

namespace dsp {
namespace {

TEST(SampleFifo, AnswersAllFramesOrNone) {
  SampleFifo fifo(2);
  const float frames[] = {1, 2, 3, 4, 5, 6};
  ASSERT_TRUE(fifo.Push(frames, 3));
  float out[8] = {};
  EXPECT_EQ(fifo.Pop(out, 4), 0);
  EXPECT_EQ(out[0], 0);
  EXPECT_EQ(fifo.frames(), 3);
  EXPECT_EQ(fifo.Pop(out, 4, /*allow_partial=*/true), 3);
  EXPECT_EQ(out[5], 6);
  EXPECT_EQ(fifo.frames(), 0);
}

TEST(SampleFifo, KeepsTheOrderWhileItGrows) {
  // Room for 4 frames: the push of 3 fits, and the next needs 3000, so the first 3 must be copied
  // to a larger buffer. The steps of 11 reveal a sample out of place.
  SampleFifo fifo(1, 4);
  std::vector<int16_t> samples(3000), out(3000);
  for (int i = 0; i < 3000; ++i) samples[i] = static_cast<int16_t>(11 * i - 16000);
  ASSERT_TRUE(fifo.Push(samples.data(), 3));
  ASSERT_TRUE(fifo.Push(samples.data() + 3, 2997));
  ASSERT_EQ(fifo.Pop(out.data(), 1), 1);
  ASSERT_EQ(fifo.Pop(out.data() + 1, 2999), 2999);
  for (int i = 0; i < 3000; ++i) ASSERT_NEAR(out[i], samples[i], 1);  // truncated toward zero
}

}  // namespace
}  // namespace dsp
