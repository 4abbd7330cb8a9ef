#include "common/pcm_conversion.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>
#include <vector>

namespace zenmo {
namespace {

struct Format {
  int bits;
  bool is_float = false;
};

std::vector<uint8_t> Bytes(Format format, double value) {
  std::vector<uint8_t> bytes(format.bits / 8);
  if (format.is_float) {
    float sample = static_cast<float>(value);
    memcpy(bytes.data(), &sample, 4);
  } else {
    int64_t sample = static_cast<int64_t>(value);
    memcpy(bytes.data(), &sample, bytes.size());
  }
  return bytes;
}

TEST(PcmConversion, ConvertsBetweenAllWidths) {
  constexpr Format k8{8}, k16{16}, k24{24}, k32{32}, kFloat{32, true};
  constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
  const struct {
    Format from;
    double value;
    Format to;
    double expected;
  } cases[] = {
      {k8, 0, k16, -32768},
      {k8, 0, kFloat, -1},
      {k8, 128, k16, 0},
      {k8, 128, k32, 0},
      {k8, 255, k24, 0x7F0000},
      {k16, -255, k8, 128},  // cut towards 0
      {k16, -32768, k8, 0},
      {k16, -2, k24, -512},
      {k16, 16384, kFloat, 0.5},
      {k24, 0x7FFFFF, k16, 32767},
      {k24, 0x7FFFFF, k8, 255},
      {k24, -0x800000, k16, -32768},
      {k24, -0x800000, k8, 0},
      {k24, -1, k32, -256},
      {k32, -65535, k16, 0},
      {k32, INT32_MIN, k8, 0},
      {k32, INT32_MIN, kFloat, -1},
      {kFloat, 1, k8, 255},
      {kFloat, 1, k16, 32767},
      {kFloat, 1, k24, 0x7FFFFF},
      {kFloat, 1, k32, INT32_MAX},
      {kFloat, -1, k16, -32768},
      {kFloat, 2.5, k32, INT32_MAX},
      {kFloat, -3, k32, INT32_MIN},
      {kFloat, -3, k8, 0},
      {kFloat, -1e-9, k16, -1},  // cut to the floor
      {kFloat, -1e-9, k24, 0},
      {kFloat, kNaN, k8, 128},
      {kFloat, kNaN, k32, 0},
      {kFloat, 0.25, kFloat, 0.25},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.from.bits << (c.from.is_float ? "f " : " ") << c.value
                                    << " to " << c.to.bits << (c.to.is_float ? "f" : ""));
    // Two samples, so that the steps through both blocks count.
    std::vector<uint8_t> in = Bytes(c.from, c.value), expected = Bytes(c.to, c.expected);
    in.insert(in.end(), in.begin(), in.begin() + c.from.bits / 8);
    expected.insert(expected.end(), expected.begin(), expected.begin() + c.to.bits / 8);
    std::vector<uint8_t> out(expected.size());
    EXPECT_EQ(ConvertPcmSamples(in.data(), 2, c.from.bits, c.from.is_float, out.data(), c.to.bits,
                                c.to.is_float),
              2);
    EXPECT_EQ(out, expected);
  }
}

TEST(PcmConversion, RefusesWhatItCannotConvert) {
  uint32_t in = 0, out = 7;
  EXPECT_EQ(ConvertPcmSamples(&in, 1, 12, false, &out, 16, false), -2);
  EXPECT_EQ(ConvertPcmSamples(&in, 1, 16, false, &out, 64, false), -2);
  EXPECT_EQ(ConvertPcmSamples(&in, -1, 16, false, &out, 8, false), -1);
  EXPECT_EQ(ConvertPcmSamples(nullptr, 1, 16, false, &out, 8, false), -1);
  EXPECT_EQ(out, 7u);
}

TEST(PcmConversion, MixesWithinBounds) {
  const struct {
    int a, b, sum;
  } cases[] = {
      {0x400000, 0x400000, 6291456},
      {-0x400000, -0x400000, -6291456},
      {0x7FFFFF, 0x7FFFFF, 0x7FFFFF},
      {0x400000, -0x400000, 0x200000},  // a sample and its inverse leave a rest
      {0x123456, 0, 0x123456},
  };
  for (const auto& c : cases) {
    uint8_t a[3], b[3], out[3];
    WritePcm24Sample(c.a, a);
    WritePcm24Sample(c.b, b);
    MixPcm24(a, b, out);
    EXPECT_EQ(ReadPcm24Sample(out), c.sum) << c.a << " + " << c.b;
  }
}

}  // namespace
}  // namespace zenmo
