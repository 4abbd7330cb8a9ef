#include "peerhost/net_detect/download/lookup_plan.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <optional>
#include <string>

#include "platform/base/strings.h"

namespace zenmo_network::detail {
namespace {

std::string TextOf(const LookupPlan& plan) {
  std::string text;
  for (const auto& stage : plan) {
    for (const LookupAttempt& a : stage) {
      text += base::StringPrintf("%s %s:%d %d,", NameOf(a.method), a.host.c_str(), a.port,
                                 a.timeout_ms);
    }
    text.back() = ';';
  }
  return text;
}

ServerEntry Server(const char* host, uint16_t udp, uint16_t http) {
  return {{host, "", udp, http, 0}};
}

TEST(LookupPlan, TriesEachServerAndThenTheContentServer) {
  const LookupAttempt cdn{LookupMethod::kCdn, "c", 80, 6000};
  EXPECT_EQ(TextOf(BuildLookupPlan({Server("a", 1, 2), Server("b", 3, 4)}, 500, cdn)),
            "UDP a:1 500;UDP a:1 2000,UDP b:3 2000;HTTP a:2 6000;"
            "UDP b:3 2000;UDP b:3 2000;HTTP b:4 6000;CDN c:80 6000;");
  EXPECT_EQ(
      TextOf(BuildLookupPlan({Server("c", 1, 2), Server("a", 0, 2), Server("b", 3, 0)}, 500, cdn)),
      "CDN c:80 6000;UDP b:3 500;UDP b:3 2000;CDN c:80 6000;");
  EXPECT_EQ(TextOf(BuildLookupPlan({}, 500, std::nullopt)), "");
}

TEST(LookupPlan, TheContentServersPatternIsNoFormat) {
  const struct {
    const char* setting;
    const char* plan;
  } cases[] = {
      {"cdn%d.test", "CDN cdn3.test:80 6000;"},
      {"%s%n%d:8080", "CDN %s%n3:8080 6000;"},
      {"cdn%d.test:70000", ""},
      {"", ""},
  };
  for (const auto& c : cases) {
    setenv("ZENMO_LOOKUP_CDN_HOST", c.setting, 1);
    EXPECT_EQ(TextOf(BuildLookupPlan({}, 0, CdnAttemptFor(2))), c.plan) << c.setting;
  }
}

}  // namespace
}  // namespace zenmo_network::detail
