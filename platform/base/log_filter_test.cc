#include "platform/base/log_filter.h"

#include <gtest/gtest.h>

namespace logging {
namespace {

TEST(LogFilter, MatchesWholeNamesOfFiles) {
  const struct {
    const char* expression;
    const char* file;
    bool matches;
    bool is_valid;
  } cases[] = {
      {"transfer_.*\\.cc", "/src/peerhost/transfer_session.cc", true, true},
      {"transfer_.*\\.cc", "peerhost\\transfer_session.cc", true, true},
      {"transfer", "transfer.cc", false, true},
      {"Transfer\\.cc", "transfer.cc", false, true},
      {".*", nullptr, false, true},
      {"(transfer", "(transfer", false, false},
      {"", "", false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.expression);
    const LogFilter filter(c.expression);
    EXPECT_EQ(filter.Match(c.file), c.matches);
    EXPECT_EQ(filter.is_valid(), c.is_valid);
  }
}

}  // namespace
}  // namespace logging
