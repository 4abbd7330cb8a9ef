#include "nettrans/own_http/http_message.h"

#include <gmock/gmock.h>

#include "nettrans/testing/recording_receiver.h"
#include "nettrans/testing/text_bytes.h"

namespace zenmo_network::detail {
namespace {

using namespace nettrans_testing;
using testing::ElementsAre;

const std::string kOk = "HTTP/1.1 200 OK\r\n";
const std::string kChunked = kOk + "Transfer-Encoding: CHUNKED\r\n\r\n";
const std::string kPayload = TextFromHex("1A00010203");
const std::string kFrameDigits = "010005000000CEDE70B9D4CFD1D3D1";
// 101 times "a".
const std::string kGzip = TextFromHex("1F8B08000000000002034B4CA4030000786BC7A265000000");

std::string WithLength(const std::string& head, const std::string& body) {
  return head + "content-length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
}

enum End { kByItself, kWithTheConnection };

End Feed(HttpMessage* message, const std::string& bytes, size_t step) {
  for (size_t at = 0; at < bytes.size(); at += step) {
    std::span<const uint8_t> input = BytesOf(std::string_view(bytes).substr(at, step));
    if (message->Parse(&input)) return kByItself;
  }
  message->EndOfInput(0);
  return kWithTheConnection;
}

TEST(HttpMessage, IsValidOnlyWhenItIsWhole) {
  const std::string spoilt = TextFromHex("010005000000CEDE70B9D4CFD1D3D2");
  const std::string gzip = kOk + "Content-Encoding: GZip\r\n";
  const struct {
    const char* what;
    std::string bytes;
    End end;
    std::optional<std::string> body;  // nothing for an invalid message
    int kind = kPlainBody;
    int64_t limit = 100;
  } cases[] = {
      {"with a length", WithLength(kOk, "abc") + "next", kByItself, "abc"},
      {"empty", WithLength("HTTP/1.1 200 \r\n", ""), kByItself, ""},
      {"without a length", kOk + "Content-Length : 1\r\n\r\nabc", kWithTheConnection, "abc"},
      {"chunked", kChunked + "1\r\na\r\n2\r\nbc\r\n0\r\nA: b\r\n\r\n", kByItself, "abc"},
      {"204", "HTTP/1.1 204 None\r\n\r\n", kByItself, ""},
      {"304", "HTTP/1.1 304 Same\r\nContent-Length: 5\r\n\r\n", kByItself, ""},
      {"behind a 100", "HTTP/1.1 100 Go\r\n\r\n" + WithLength(kOk, "a"), kByItself, "a"},
      {"framed", WithLength(kOk, TextFromHex(kFrameDigits)), kByItself, kPayload, kScrambledBody},
      {"a frame that fails stays as it is", WithLength(kOk, spoilt), kByItself, spoilt},
      {"in a query", "GET /?content=" + kFrameDigits + " HTTP/1.1\r\n\r\n", kByItself, kPayload,
       kScrambledBody},
      {"no frame in the query", "GET /?content=00 HTTP/1.1\r\n\r\n", kByItself, {}},
      {"gzip", WithLength(gzip, kGzip), kByItself, std::string(101, 'a'), kPlainBody, 101},
      {"too large once inflated", WithLength(gzip, kGzip), kByItself, {}},
      {"broken gzip", WithLength(gzip, kGzip.substr(0, 14)), kByItself, {}},
      {"cut short", kOk + "Content-Length: 4\r\n\r\nabc", kWithTheConnection, {}},
      {"cut between chunks", kChunked + "1\r\na\r\n", kWithTheConnection, {}},
      {"cut in the head", kOk, kWithTheConnection, {}},
      {"a bad chunk", kChunked + "1\r\na\r\nzz\r\n\r\n", kByItself, {}},
      {"a bad start line", "HTTP/1.1 200\r\n\r\n", kWithTheConnection, {}},
      {"a negative length", kOk + "Content-Length: -1\r\n\r\n", kByItself, {}},
      {"a length that overflows", kOk + "Content-Length: 4294967297\r\n\r\na", kByItself, {}},
      {"told to be too large", kOk + "Content-Length: 101\r\n\r\n", kByItself, {}},
      {"grows too large", kOk + "\r\n" + std::string(101, 'a'), kByItself, {}},
      {"an endless head", kOk + std::string(65536, 'a'), kByItself, {}},
  };
  for (const auto& c : cases) {
    for (size_t step : {1, 7, 100'000}) {
      SCOPED_TRACE(testing::Message() << c.what << ", in steps of " << step);
      HttpMessage message(c.limit);
      EXPECT_EQ(Feed(&message, c.bytes, step), c.end);
      const RecvPackage result = message.TakeResult();
      EXPECT_EQ(result.validPackage, c.body.has_value());
      EXPECT_EQ(TextOf(result.buffer), c.body.value_or(""));
      EXPECT_EQ(result.protocolVer, c.kind);
    }
  }
}

TEST(HttpMessage, StreamsWhatItsReceiverAskedFor) {
  const std::string partial = "HTTP/1.1 206 Part\r\nContent-Range: bytes 10-14/99\r\n";
  const struct {
    const char* what;
    zenmo::RequestOptions::Values options;
    std::string bytes;
    bool valid;
    std::vector<std::string> calls;
  } cases[] = {
      {"a range in blocks",
       {.block_size = 3, .range_start = 10, .range_length = 5},
       WithLength(partial, "abcde"),
       true,
       {"status 206, length 5", "3 at 0 of 99", "2 at 3 of 99", "0 at 5 of 99"}},
      {"another start",
       {.range_start = 0},
       WithLength(partial, "abcde"),
       false,
       {"status 206, length 5"}},
      {"another length",
       {.range_start = 10, .range_length = 6},
       WithLength(partial, "abcde"),
       false,
       {"status 206, length 5"}},
      {"to the connection's end",
       {.block_size = 9},
       kOk + "\r\nabc",
       true,
       {"status 200, length -1", "3 at 0 of 3", "0 at 3 of 3"}},
      {"chunked",
       {.block_size = 9, .header_reported = true},
       kChunked + "1\r\na\r\n1\r\nb\r\n0\r\n\r\n",
       true,
       {"2 at 0 of -1", "0 at 2 of -1"}},
      {"cut short",
       {.block_size = 9},
       kOk + "Content-Length: 4\r\n\r\nabc",
       false,
       {"status 200, length 4", "3 at 0 of -1", "broken"}},
      {"a bad chunk",
       {},
       kChunked + "1\r\na\r\nzz\r\n",
       false,
       {"status 200, length -1", "1 at 0 of -1", "broken"}},
      {"an error page",
       {},
       WithLength("HTTP/1.1 404 No\r\n", "abc"),
       true,
       {"status 404, length 3"}},
      {"a redirect", {}, WithLength("HTTP/1.1 302 There\r\n", ""), true, {}},
  };
  for (const auto& c : cases) {
    for (size_t step : {1, 1000}) {
      SCOPED_TRACE(testing::Message() << c.what << ", in steps of " << step);
      const auto receiver = zenmo::Make<RecordingReceiver>(c.options);
      HttpMessage message(1, HttpCaller{.receiver = receiver});
      Feed(&message, c.bytes, step);
      const RecvPackage result = message.TakeResult();
      EXPECT_EQ(result.validPackage, c.valid);
      EXPECT_EQ(result.length(), 0);
      EXPECT_EQ(receiver->calls, c.calls);
    }
  }
}

TEST(HttpMessage, GathersCrumbsBehindTheStartOfAStream) {
  const auto receiver = zenmo::Make<RecordingReceiver>();
  HttpMessage message(1, HttpCaller{.receiver = receiver});
  const std::string head = kOk + "\r\n";
  std::span<const uint8_t> input = BytesOf(head);
  message.Parse(&input);
  Feed(&message, std::string(210'500, 'a'), 1000);
  EXPECT_THAT(std::vector(receiver->calls.end() - 4, receiver->calls.end()),
              ElementsAre("1000 at 204000 of -1", "5000 at 205000 of -1", "500 at 210000 of 210500",
                          "0 at 210500 of 210500"));
}

}  // namespace
}  // namespace zenmo_network::detail
