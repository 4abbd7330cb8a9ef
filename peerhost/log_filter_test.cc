#include "peerhost/log_filter.h"

#include <gtest/gtest.h>

#include "platform/base/logging.h"

namespace {

TEST(LogFilter, MatchesWholeNamesOfFiles) {
  const struct {
    const char* expression;
    const char* file;
    bool matches;
    bool lowers_the_level;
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
    logging::SetMinLogLevel(logging::LOG_FATAL);
    const LogFilter filter(c.expression);
    EXPECT_EQ(filter.Match(c.file), c.matches);
    EXPECT_EQ(logging::GetMinLogLevel() == logging::LOG_INFO, c.lowers_the_level);
  }
  logging::SetMinLogLevel(logging::LOG_WARNING);
}

TEST(LogFilter, LeavesOnlyFatalLinesToTheLog) {
  EXPECT_TRUE(HandleLogMessage(logging::LOG_ERROR, "x.cc", 1, 0, "text\n"));
  EXPECT_FALSE(HandleLogMessage(logging::LOG_FATAL, "x.cc", 1, 0, "text\n"));
}

}  // namespace
