#include "peerhost/records/format_local_time.h"

#include <gtest/gtest.h>

TEST(FormatLocalTime, WritesTwoDigitsEach) {
  base::Time time;
  ASSERT_TRUE(base::Time::FromString("2018-03-05 07:08:09", &time));
  EXPECT_EQ(FormatLocalTime(time), "2018-03-05_07_08_09");
}
