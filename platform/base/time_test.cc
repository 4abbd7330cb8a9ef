/*
 * Checks the shift between the 1601 and 1970 counts, the split into local parts, and the rounding
 * of spans.
 */
#include "platform/base/time.h"

#include <gtest/gtest.h>

namespace base {
namespace {

TEST(Time, CountsFrom1601) {
  const Time time = Time::FromTimeT(86'401);
  // One day and one second after 1970: 86,401,000,000 microseconds on top of
  // 11,644,473,600,000,000.
  EXPECT_EQ(time.ToInternalValue(), 11'644'560'001'000'000);
  EXPECT_EQ((time + TimeDelta::FromMilliseconds(999)).ToTimeT(), 86'401);
  EXPECT_TRUE(Time::FromTimeT(0).is_null());
  EXPECT_EQ(Time().ToTimeT(), 0);
}

TEST(Time, HasLocalParts) {
  tm local{};
  strptime("2016-02-29 13:05:09", "%F %T", &local);
  // Lets mktime find out whether summer time applies. It uses the same zone as LocalExplode, so
  // the test does not depend on where it runs.
  local.tm_isdst = -1;
  const Time time = Time::FromTimeT(mktime(&local)) + TimeDelta::FromMilliseconds(250);
  Time::Exploded parts;
  time.LocalExplode(&parts);
  EXPECT_EQ(parts.year * 10000 + parts.month * 100 + parts.day_of_month, 20160229);
  EXPECT_EQ(parts.hour * 10000 + parts.minute * 100 + parts.second, 130509);
  EXPECT_EQ(parts.millisecond, 250);
}

TEST(TimeDelta, CutsPartsOfAUnitOff) {
  EXPECT_EQ(TimeDelta::FromMicroseconds(-1'999'999).InSeconds(), -1);
  EXPECT_EQ(TimeDelta::FromMicroseconds(1999).InMilliseconds(), 1);
}

}  // namespace
}  // namespace base
