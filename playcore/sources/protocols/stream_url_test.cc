#include "playcore/sources/protocols/stream_url.h"

#include <gtest/gtest.h>

namespace playcore {
namespace {

TEST(StreamUrl, CutsAnAddressIntoItsParts) {
  const auto url = ParseUrl("HTTP://me:p%40s:s@host:8080/a/b@c:d?e");
  ASSERT_TRUE(url);
  EXPECT_EQ(url->protocol, Protocol::kHttp);
  EXPECT_EQ(url->user, "me");
  EXPECT_EQ(url->password, "p@s:s");
  EXPECT_EQ(url->host, "host");
  EXPECT_EQ(url->port, 8080);
  EXPECT_EQ(url->path, "/a/b@c:d?e");
  EXPECT_EQ(url->WithoutLogin(), "HTTP://host:8080/a/b@c:d?e");

  const auto bare = ParseUrl("Mms://host");
  ASSERT_TRUE(bare);
  EXPECT_EQ(bare->protocol, Protocol::kMms);
  EXPECT_FALSE(bare->user);
  EXPECT_EQ(bare->port, 0);
  EXPECT_EQ(bare->path, "");

  EXPECT_EQ(ParseUrl("https://host/")->protocol, Protocol::kNone);
  EXPECT_FALSE(ParseUrl("/relative"));
}

TEST(StreamUrl, EscapesOnlyWhatCanNotStandInARequest) {
  const std::pair<const wchar_t*, const char*> cases[] = {
      {L"http://u:p@h/?a=1&b=2;c+d", "http://u:p@h/?a=1&b=2;c+d"},
      {L"a b%20c", "a%20b%20c"},
      {L"100% #1 %2", "100%25%20%231%20%252"},
      {L"歌\\\r\n", "%E6%AD%8C%5C%0D%0A"},
  };
  for (const auto& [address, escaped] : cases) EXPECT_EQ(EscapeUrl(address), escaped);
  EXPECT_EQ(PercentDecode("%e6%AD%8C+%zz%"), "歌+%zz%");
}

}  // namespace
}  // namespace playcore
