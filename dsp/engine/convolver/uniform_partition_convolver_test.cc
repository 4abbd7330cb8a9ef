/*
 * Compares the convolver with a convolution summed directly in double precision, for random
 * signals and for responses from one sample to several partitions long.
 */
#include "dsp/engine/convolver/uniform_partition_convolver.h"

#include <gtest/gtest.h>

#include <random>

namespace dsp {
namespace {

// The same seed gives the same noise, so failures repeat.
std::vector<float> Noise(int length, int seed) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<float> sample(-1, 1);
  std::vector<float> noise(length);
  for (float& x : noise) x = sample(random);
  return noise;
}

TEST(UniformPartitionConvolver, GivesTheLinearConvolutionWithoutDelay) {
  // Blocks of even and odd powers of two take different roads through the
  // transform; responses end before, at and after a partition's end.
  for (int block : {2, 64, 128}) {
    for (int length : {1, block - 1, block, block + 1, 3 * block + 5}) {
      SCOPED_TRACE(testing::Message() << "block " << block << ", response " << length);
      const std::vector<float> signal = Noise(8 * block, 1), impulse = Noise(length, 2);
      UniformPartitionConvolver convolver(
          std::make_shared<PartitionedResponse>(impulse, block, 0.5f));
      // The second pass must match the first; a sum, tail or position that outlived Reset would
      // show at its start.
      for (int pass = 0; pass < 2; ++pass) {
        std::vector<float> output = signal;
        // Works in place, which also tests that input and output may be the same array.
        for (int i = 0; i < 8 * block; i += block) convolver.Process(&output[i], &output[i]);
        for (int n = 0; n < 8 * block; ++n) {
          double expected = 0;
          // Stops at n because the signal is silent before its first sample.
          for (int k = 0; k <= std::min(n, length - 1); ++k) {
            expected += 0.5 * impulse[k] * signal[n - k];
          }
          ASSERT_NEAR(output[n], expected, 2e-5) << n;
        }
        convolver.Reset();
      }
    }
  }
}

}  // namespace
}  // namespace dsp
