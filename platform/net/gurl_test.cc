#include "platform/net/gurl.h"

#include <gtest/gtest.h>

namespace {

TEST(GURL, GivesTheCanonicalForm) {
  const struct {
    const char* text;
    const char* spec;
    int port;
    bool address;
  } cases[] = {
      {"HTTP://Host.Test", "http://host.test/", -1, false},
      {"https://name:secret@host:443/a/../b?x=1#end", "https://host/b?x=1", -1, false},
      {"http://10.0.0.1:8080/a b?q=\xC3\xA4 %41\r\n",
       "http://10.0.0.1:8080/a%20b?q=%C3%A4%20%41%0D%0A", 8080, true},
      {"http://[::1]:443?x", "http://[::1]:443/?x", 443, true},
      {"host/path", "", -1, false},
      {"http://ho st/", "", -1, false},
      {"http://host:65536/", "", -1, false},
      {"", "", -1, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const GURL url(c.text);
    EXPECT_EQ(url.spec(), c.spec);
    EXPECT_EQ(url.IntPort(), c.port);
    EXPECT_EQ(url.HostIsIPAddress(), c.address);
  }
}

}  // namespace
