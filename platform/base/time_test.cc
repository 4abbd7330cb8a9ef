#include "platform/base/time.h"

#include <gtest/gtest.h>

namespace base {
namespace {

TEST(Time, ReadsTextAndCountsFrom1601) {
  Time epoch;
  ASSERT_TRUE(Time::FromString("1970-01-01T00:00:00.000000Z", &epoch));
  EXPECT_EQ(epoch.ToInternalValue(), 11'644'473'600'000'000);
  Time later;
  ASSERT_TRUE(Time::FromString("1970-01-02 00:00:01.25Z", &later));
  EXPECT_EQ((later - epoch).InMilliseconds(), 86'401'250);
  EXPECT_EQ(later.ToTimeT(), 86'401);
  for (const char* wrong : {"", "1970", "1970-13-01", "1970-01-01T25:00:00Z", "1970-01-01x"}) {
    EXPECT_FALSE(Time::FromString(wrong, &later)) << wrong;
  }
  EXPECT_TRUE(Time::FromTimeT(0).is_null());
  EXPECT_EQ(Time().ToTimeT(), 0);
}

TEST(Time, HasLocalParts) {
  Time time;
  ASSERT_TRUE(Time::FromString("2016-02-29 13:05:09.250", &time));
  Time::Exploded parts;
  time.LocalExplode(&parts);
  EXPECT_EQ(parts.year * 10000 + parts.month * 100 + parts.day_of_month, 20160229);
  EXPECT_EQ(parts.hour * 10000 + parts.minute * 100 + parts.second, 130509);
  EXPECT_EQ(parts.day_of_week, 1);
  EXPECT_EQ(parts.millisecond, 250);
}

TEST(TimeDelta, CutsPartsOfAUnitOff) {
  EXPECT_EQ(TimeDelta::FromMicroseconds(-1'999'999).InSeconds(), -1);
  EXPECT_EQ(TimeDelta::FromMicroseconds(1999).InMilliseconds(), 1);
}

}  // namespace
}  // namespace base
