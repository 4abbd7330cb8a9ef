#include "nettrans/common/http_url.h"

#include <gtest/gtest.h>

namespace zenmo_network::detail {
namespace {

TEST(HttpUrl, IsHttpWithoutAScheme) {
  const std::pair<const char*, const char*> cases[] = {
      {"example.com", "http://example.com/"},
      {"example.com:8080/a?next=http://other", "http://example.com:8080/a?next=http://other"},
      {"http://a@b:1@host?x=1#d/e", "http://host/?x=1"},
      {"https://example.com:444/a b", "https://example.com:444/a%20b"},
      {"see http://example.com", ""},
      {"ftp://example.com/", ""},
      {"http://", ""},
      {"http:///path", ""},
      {"http://:80", ""},
      {"example.com:8o", ""},
      {"example.com:65537", ""},
      {"", ""},
  };
  for (const auto& [url, spec] : cases) EXPECT_EQ(ParseHttpUrl(url).spec(), spec) << url;
}

TEST(HttpUrl, JoinsALocationToTheUrlThatItCameFrom) {
  const char* const cases[][3] = {
      {"http://a:81/b/c", "https://d/e", "https://d/e"},
      {"http://a:81/b/c", "/d", "http://a:81/d"},
      {"http://a:81/b/c", "d", "http://a:81/b/d"},
      {"http://a:81", "d", "http://a:81/d"},
      {"http://a/b/c", "/d?next=http://e/", "http://a/d?next=http://e/"},
      {"http://a/b/c?d=/e/f", "g", "http://a/b/g"},
      {"http://a/b/c?d", "?e", "http://a/b/c?e"},
      {"http://a/b/c#/d/e", "f", "http://a/b/f"},
      {"http://a/b/c", "//d/e", "http://d/e"},
  };
  for (const auto& [url, location, joined] : cases) EXPECT_EQ(JoinUrl(url, location), joined);
}

TEST(HttpUrl, KeepsALoginOutOfLogs) {
  EXPECT_EQ(WithoutLogin("http://name:p@ss@a:81/b@c"), "http://a:81/b@c");
  EXPECT_EQ(WithoutLogin("a/b@c"), "a/b@c");
  EXPECT_EQ(WithoutLogin("http://a?b@c"), "http://a?b@c");
}

TEST(HttpUrl, EncodesAllButLettersAndDigits) {
  EXPECT_EQ(UrlEncode("aZ9 -_.&\xE6"), "aZ9+%2D%5F%2E%26%E6");
}

}  // namespace
}  // namespace zenmo_network::detail
