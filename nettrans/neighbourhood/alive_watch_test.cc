#include "nettrans/neighbourhood/alive_watch.h"

#include <gmock/gmock.h>

#include <thread>

#include "common/socket_address.h"

namespace zenmo_network::detail {
namespace {

TEST(AliveWatch, AimsAtTheProxyOrElseAtTheServerThatAnswered) {
  using zenmo::StringToSockAddr;
  const struct {
    const char* proxy;
    const char* url;
    const char* target;
    std::string looked_up;
  } cases[] = {
      {"", "http://10.0.0.1:81", "10.0.0.1", ""}, {"", "http://known", "10.0.0.2", "known"},
      {"", "http://unknown", "", "unknown"},      {"", "", "", ""},
      {"10.0.0.3", "", "10.0.0.3", ""},           {"10.0.0.3", "http://10.0.0.1", "10.0.0.3", ""},
  };
  const NeighbourhoodTimes times;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.url);
    std::string looked_up;
    std::optional<AsyncDns> dns([&](const std::string& host) {
      looked_up = host.empty() ? "an empty name" : host;
      return host == "known" ? AsyncDns::Addresses{StringToSockAddr("10.0.0.2")}
                             : AsyncDns::Addresses();
    });
    AliveWatch watch(times);
    EXPECT_FALSE(watch.Poll());
    EXPECT_EQ(watch.state(), 0);

    watch.Start(StringToSockAddr(c.proxy), c.url, &*dns);
    while (dns->IsLookingUp(c.looked_up)) std::this_thread::yield();
    dns.reset();  // waits for the callback
    EXPECT_EQ(watch.target(), StringToSockAddr(c.target));
    EXPECT_EQ(looked_up, c.looked_up);
    EXPECT_EQ(watch.state(), 0) << "a host that heard of a lost network now would never hear more";
    EXPECT_FALSE(watch.Poll()) << "the first probe is no change";
    EXPECT_NE(watch.state(), 0);
  }
}

}  // namespace
}  // namespace zenmo_network::detail
