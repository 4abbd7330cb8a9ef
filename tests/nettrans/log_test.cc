// The library's log, switched on by the setting.
#include <gmock/gmock.h>

#include "tests/nettrans/network_host.h"

namespace nettrans_testing {
namespace {

// In a process of its own: the setting is read once.
TEST(LogDeathTest, TheLibraryObeysLogFilter) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto start = [](const char* filter) {
    setenv("ZENMO_LOG_FILTER", filter, 1);
    NetworkHost("log", {}).Start();
    _exit(0);
  };
  EXPECT_EXIT(start("servers_.*"), testing::ExitedWithCode(0), "^servers_cache.cc");
  EXPECT_EXIT(start("other.cc"), testing::ExitedWithCode(0), "^$");
}

}  // namespace
}  // namespace nettrans_testing
