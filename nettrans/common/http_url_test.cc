#include "nettrans/common/http_url.h"

#include <gtest/gtest.h>

namespace zenmo_network::detail {
namespace {

TEST(HttpUrl, FindsHostAndPort) {
  const struct {
    const char* url;
    const char* host;  // null for a URL that is none
    int http_port;
    int https_port;
  } cases[] = {
      {"example.com", "example.com", 80, 0},
      {"example.com:8080", "example.com", 8080, 0},
      {"http://example.com/a:b@c", "example.com", 80, 0},
      {"https://example.com/", "example.com", 80, 0},
      {"https://example.com:444", "example.com", 0, 444},
      {"http://good@evil", "evil", 80, 0},
      {"http://a@b:1@host:81/x", "host", 81, 0},
      {"https://example.com/?next=http://other", "example.com", 80, 0},
      {"see http://example.com", nullptr, 0, 0},
      {"http://", nullptr, 0, 0},
      {"http:///path", nullptr, 0, 0},
      {"http://@host", nullptr, 0, 0},
      {"http://:80", nullptr, 0, 0},
      {"example.com:8o", nullptr, 0, 0},
      {"example.com:65537", nullptr, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.url);
    std::string host;
    uint16_t http_port = 0;
    uint16_t https_port = 0;
    EXPECT_EQ(ParseHttpUrl(c.url, &host, &http_port, &https_port), c.host != nullptr);
    EXPECT_EQ(host, c.host ? c.host : "");
    EXPECT_EQ(http_port, c.http_port);
    EXPECT_EQ(https_port, c.https_port);
  }
}

TEST(HttpUrl, FindsSchemeAndPath) {
  const struct {
    const char* url;
    const char* scheme;  // empty for a URL that is none
    const char* path;
  } cases[] = {
      {"example.com", "http", "/"},
      {"http://example.com:81/a/b?c", "http", "/a/b?c"},
      {"https://example.com/?next=http://other", "https", "/?next=http://other"},
      {"see http://example.com", "", ""},
      {"http:///path", "", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.url);
    std::string path;
    std::string scheme;
    EXPECT_EQ(ParseHttpUrlParts(c.url, &path, &scheme), *c.scheme != 0);
    EXPECT_EQ(scheme, c.scheme);
    EXPECT_EQ(path, c.path);
  }
}

TEST(HttpUrl, KeepsTheFragmentOutOfRequests) {
  for (const char* url : {"http://name:secret@a:81/b?c#d/e", "http://a:81/b?c"}) {
    std::string path, host;
    EXPECT_TRUE(SplitHttpUrl(url, &path, &host));
    EXPECT_EQ(host + " " + path, "a:81 /b?c");
  }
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
}

TEST(HttpUrl, EncodesAllButLettersAndDigits) {
  EXPECT_EQ(UrlEncode("aZ9 -_.&\xE6"), "aZ9+%2D%5F%2E%26%E6");
}

}  // namespace
}  // namespace zenmo_network::detail
