#include "platform/net/http_request_headers.h"

#include <gtest/gtest.h>

namespace net {
namespace {

TEST(HttpRequestHeaders, TellALogEachNameOnceAndNoValue) {
  HttpRequestHeaders headers;
  headers.SetHeader("Cookie", "old");
  headers.SetHeader("Authorization", "secret");
  headers.SetHeader("COOKIE", "new");
  EXPECT_EQ(headers.GetHeader("cookie"), "new");
  EXPECT_EQ(headers.ToString(), "Cookie, Authorization");
}

}  // namespace
}  // namespace net
