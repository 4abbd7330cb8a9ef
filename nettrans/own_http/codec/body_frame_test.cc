#include "nettrans/own_http/codec/body_frame.h"

#include <gtest/gtest.h>

#include "common/little_endian.h"
#include "common/scramble.h"
#include "platform/base/numbers.h"

namespace zenmo_network::detail {
namespace {

using Bytes = std::vector<uint8_t>;

const Bytes kPayload = {0x1A, 0, 1, 2, 3};

Bytes FromHex(std::string_view digits) {
  Bytes bytes;
  base::HexStringToBytes(digits, &bytes);
  return bytes;
}

Bytes InContainer(char letter, Bytes checked) {
  const uint32_t crc = zenmo::Crc32(checked);
  checked.insert(checked.begin(), 5, letter);
  zenmo::WriteLittleEndian(&checked[1], crc);
  return *BuildAnswerBody(kLegacyBody, checked);
}

TEST(BodyFrame, FramesAnAnswerLikeItsRequest) {
  EXPECT_EQ(BuildScrambledFrame(kPayload), FromHex("010005000000CEDE70B9D4CFD1D3D1"));
  EXPECT_EQ(BuildAnswerBody(0, kPayload), kPayload);
  EXPECT_EQ(BuildAnswerBody(1, kPayload), BuildScrambledFrame(kPayload));
  EXPECT_EQ(BuildAnswerBody(50, kPayload), FromHex("320005000000000000001A00010203"));
  EXPECT_EQ(BuildAnswerBody(103, kPayload), FromHex("670005000000CEDE70B91A00010203"));
  EXPECT_EQ(BuildAnswerBody(kPlainBody, kPayload), std::nullopt);
}

TEST(BodyFrame, DecodesOnlyWhatPassesItsCheck) {
  const struct {
    const char* what;
    Bytes body;
    std::optional<Bytes> data;
  } cases[] = {
      {"checked", FromHex("000005000000CEDE70B91A00010203"), kPayload},
      {"scrambled", FromHex("010005000000CEDE70B9D4CFD1D3D1"), kPayload},
      {"a wrong checksum", FromHex("000005000000CEDE70B91A00010204"), {}},
      {"a wrong scrambled byte", FromHex("010005000000CEDE70B9D4CFD1D3D2"), {}},
      {"a wrong length", FromHex("000004000000CEDE70B91A00010203"), {}},
      {"another kind", FromHex("670005000000CEDE70B91A00010203"), {}},
      {"shorter than a header", FromHex("000000000000FFFFFF"), {}},
      {"container 2", InContainer('2', {7}), Bytes{6, 0, 7}},
      {"container 3", InContainer('3', {7}), Bytes{90, 0, 7}},
      {"the long container", InContainer('<', Bytes(12, 7)), Bytes{7}},
      {"the long container, cut", InContainer('<', Bytes(10, 7)), {}},
      {"another container", InContainer('4', {7}), {}},
      {"a container without a checksum", *BuildAnswerBody(kLegacyBody, Bytes{'2', 0}), {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::optional<BodyFrame> frame = DecodeBodyFrame(c.body);
    EXPECT_EQ(frame ? std::optional(frame->data) : std::nullopt, c.data);
    EXPECT_TRUE(!frame || frame->kind == c.body[0]);
  }
}

TEST(BodyFrame, FindsABodyInAQuery) {
  EXPECT_EQ(DecodeContentQuery("/?content=0a0B"), (Bytes{10, 11}));
  EXPECT_EQ(DecodeContentQuery("/?nocontent=ff&content=01&b=2"), Bytes{1});
  for (const char* uri : {"/?content=0a0", "/?content=0x", "content=01", "/nocontent=01"}) {
    EXPECT_EQ(DecodeContentQuery(uri), std::nullopt) << uri;
  }
}

}  // namespace
}  // namespace zenmo_network::detail
