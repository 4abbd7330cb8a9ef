#include "peerhost/records/format_local_time.h"

#include <gtest/gtest.h>

TEST(FormatLocalTime, WritesTwoDigitsEach) {
  tm local{};
  strptime("2018-03-05 07:08:09", "%F %T", &local);
  local.tm_isdst = -1;
  const base::Time time = base::Time::FromTimeT(mktime(&local));
  EXPECT_EQ(FormatLocalTime(time), "2018-03-05_07_08_09");
}
