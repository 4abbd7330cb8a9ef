#include "nettrans/common/chunked_body_decoder.h"

#include <gtest/gtest.h>

#include <vector>

namespace zenmo_network::detail {
namespace {

TEST(ChunkedBodyDecoder, FindsTheBodyAndItsEnd) {
  using enum ChunkedBodyDecoder::Result;
  const struct {
    const char* what;
    std::string input;
    ChunkedBodyDecoder::Result result;
    std::string body;
    size_t left = 0;  // behind a body that is finished
  } cases[] = {
      {"two chunks", "2\r\nab\r\nA\r\n0123456789\r\n0\r\n\r\nnext", kFinished, "ab0123456789", 4},
      {"extensions and trailers", "2;a=b\r\nab\r\n0 \r\nA: b\r\nC: d\r\n\r\n", kFinished, "ab"},
      {"without the last line", "2\r\nab\r\n0\r\n", kNeedMore, "ab"},
      {"a huge chunk", "7fffffffffffffff\r\nab", kNeedMore, "ab"},
      {"a size that is no number", "2\r\nab\r\nxyz\r\n\r\n", kMalformed, "ab"},
      {"letters behind a size", "0x2\r\n\r\n", kMalformed, ""},
      {"a negative size", "-1\r\n", kMalformed, ""},
      {"a size that overflows", "10000000000000000\r\n\r\n", kMalformed, ""},
      {"more data than told", "2\r\nabc", kMalformed, "ab"},
      {"a size line without an end", std::string(70'000, '0'), kMalformed, ""},
  };
  for (const auto& c : cases) {
    for (size_t step : {size_t{1}, c.input.size()}) {
      SCOPED_TRACE(testing::Message() << c.what << ", in steps of " << step);
      const std::vector<uint8_t> bytes(c.input.begin(), c.input.end());
      ChunkedBodyDecoder decoder;
      ChunkedBodyDecoder::Result result = kNeedMore;
      std::string body;
      size_t taken = 0;
      while (result == kNeedMore && taken < bytes.size()) {
        auto input = std::span(bytes).subspan(taken, std::min(step, bytes.size() - taken));
        std::span<const uint8_t> piece;
        result = decoder.Decode(&input, &piece);
        body.append(piece.begin(), piece.end());
        taken = input.data() - bytes.data();
      }
      EXPECT_EQ(result, c.result);
      EXPECT_EQ(body, c.body);
      EXPECT_TRUE(result != kFinished || bytes.size() - taken == c.left);
    }
  }
}

}  // namespace
}  // namespace zenmo_network::detail
