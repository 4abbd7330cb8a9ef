/*
 * Builds small ASF headers byte by byte, and tests which streams ParseAsfHeader chooses and that
 * it refuses headers cut short. Header puts the objects together with Object and leaves the 30
 * bytes of the outer header object zero, since the parser doesn't look at them.
 */
#include "playcore/sources/protocols/packets/asf_header.h"

#include <gtest/gtest.h>

#include "tests/support/servers/streaming/wire.h"

namespace playcore {
namespace {

using test::LittleEndian;

std::string Object(uint64_t guid1, uint64_t guid2, const std::string& data) {
  return LittleEndian(guid1, 8) + LittleEndian(guid2, 8) + LittleEndian(24 + data.size(), 8) + data;
}

// The streams are numbered from 1 on; a negative bit rate is that of a video.
std::string Header(const std::vector<int>& rates) {
  std::string header(30, 0), records = LittleEndian(rates.size(), 2);
  header +=
      Object(0x11CFA9478CABDCA1, 0x6553200CC000E48E, std::string(72, 0) + LittleEndian(1500, 8));
  for (size_t i = 0; i < rates.size(); ++i) {
    header +=
        Object(0x11CFA9B7B7DC0791, 0x6553200CC000E68E,
               LittleEndian(rates[i] < 0 ? 0xBC19EFC0 : 0xF8699E40, 48) + LittleEndian(i + 1, 6));
    records += LittleEndian(i + 1, 2) + LittleEndian(std::abs(rates[i]), 4);
  }
  return header + Object(0x11D1468D7BF875CE, 0xB2A2C9976000828D, records);
}

TEST(AsfHeader, ChoosesStreamsForTheBandwidth) {
  // Of two audio streams with 64,000, the first is expected. In the last case no stream fits into
  // 1000 bit/s, so there is no header.
  const struct {
    std::vector<int> rates;
    int bandwidth;
    std::vector<int> chosen;
  } cases[] = {
      {{64'000, -300'000, -1'000'000}, 400'000, {1, 2}},
      {{64'000, -300'000, -1'000'000}, 0, {1, 3}},
      {{64'000, -300'000, -390'000}, 400'000, {1, 2}},
      {{64'000, -390'000}, 400'000, {2}},
      {{32'000, 64'000, 64'000, 128'000}, 100'000, {2}},
      {{0, 0}, 0, {1}},
      {{64'000}, 1000, {}},
  };
  for (const auto& c : cases) {
    const auto header = ParseAsfHeader(Header(c.rates), c.bandwidth);
    ASSERT_EQ(header.has_value(), !c.chosen.empty());
    std::vector<int> chosen;
    for (const AsfStream& stream : header.value_or(AsfHeader()).AllStreams()) {
      if (stream.chosen) chosen.push_back(stream.number());
    }
    EXPECT_EQ(chosen, c.chosen);
  }
}

TEST(AsfHeader, RefusesObjectsThatAreCutShort) {
  const std::string header = Header({64'000});
  // The file properties end at 30 + 104 = 134 and the stream object at 134 + 78 = 212, so the
  // first two sizes cut one byte off them. The last cuts one off the bit rates.
  for (const size_t size : {size_t{133}, size_t{211}, header.size() - 1}) {
    EXPECT_FALSE(ParseAsfHeader(header.substr(0, size))) << size;
  }
}

}  // namespace
}  // namespace playcore
