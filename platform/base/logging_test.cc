#include "platform/base/logging.h"

#include <gtest/gtest.h>

#include <vector>

namespace logging {
namespace {

TEST(Logging, BuildsNoLineBelowTheLevelAndHandsOthersOver) {
  std::vector<std::string> lines;
  size_t start = 0;
  SetLogMessageHandler(
      [&](int severity, const char*, int, size_t message_start, const std::string& text) {
        EXPECT_EQ(severity, LOG_ERROR);
        start = message_start;
        lines.push_back(text);
        return true;
      });
  SetMinLogLevel(LOG_ERROR);
  int evaluated = 0;
  LOG(WARNING) << ++evaluated;
  LOG(ERROR) << "seen " << ++evaluated;
  SetLogMessageHandler(nullptr);
  SetMinLogLevel(LOG_WARNING);
  EXPECT_EQ(evaluated, 1);
  ASSERT_EQ(lines.size(), 1u);
  EXPECT_EQ(lines[0].substr(start), "seen 1\n");
  EXPECT_EQ(lines[0].rfind("logging_test.cc(", 0), 0u);
}

TEST(LoggingDeathTest, AFatalLineEndsTheProcess) { EXPECT_DEATH(LOG(FATAL) << "over", "over"); }

}  // namespace
}  // namespace logging
