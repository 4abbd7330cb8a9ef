#include "playcore/audio/effects/volume_amplifier.h"

#include <gtest/gtest.h>

#include "common/pcm_conversion.h"

namespace playcore {
namespace {

TEST(VolumeAmplifier, AmplifiesEveryWidthUpToFullScale) {
  const struct {
    int level, bits;
    std::vector<int> in, out;
  } cases[] = {
      {100, 16, {5000, -32768}, {5000, -32768}},
      {150, 16, {10000, -1}, {24714, -2}},
      {200, 16, {5000, 10000, -5000, -10000}, {20811, 32767, -20811, -32768}},
      {200, 8, {10, -10, 100, -100}, {41, -41, 127, -128}},
      {200, 24, {5000, 8000000, -8000000}, {20811, 8388607, -8388608}},
      {200, 32, {5000, 2000000000, -2000000000}, {20811, 2147483647, -2147483647 - 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.bits << " bits at " << c.level);
    // From and to the plain numbers.
    const int unit = 32 - c.bits;
    std::vector<int> in32, out(c.in.size());
    for (int x : c.in) in32.push_back(static_cast<int>(static_cast<unsigned>(x) << unit));
    std::vector<uint8_t> block(c.in.size() * c.bits / 8);
    zenmo::ConvertPcmSamples(in32.data(), in32.size(), 32, false, block.data(), c.bits, false);

    scoped_refptr<VolumeAmplifier> amplifier = new VolumeAmplifier;
    amplifier->SetLevel(c.level);
    int bytes = block.size();
    amplifier->Process(block.data(), &bytes, 44100, 1, c.bits);
    zenmo::ConvertPcmSamples(block.data(), out.size(), c.bits, false, out.data(), 32, false);
    for (int& x : out) x >>= unit;
    EXPECT_EQ(out, c.out);
  }
}

}  // namespace
}  // namespace playcore
