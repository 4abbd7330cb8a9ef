/*
 * Reads the system clocks in microseconds and converts wall-clock time to Unix seconds and local
 * calendar parts. Time is shifted by kUnixEpoch on the way in and out, while TimeTicks keeps the
 * monotonic clock's own count.
 */
#include "platform/base/time.h"

namespace base {
namespace {

constexpr int64_t kUnixEpoch = 11'644'473'600'000'000;  // 1970 counted from 1601

int64_t ReadClock(clockid_t clock) {
  timespec now;
  clock_gettime(clock, &now);
  return now.tv_sec * int64_t{1'000'000} + now.tv_nsec / 1000;
}

}  // namespace

Time Time::Now() { return Time(ReadClock(CLOCK_REALTIME) + kUnixEpoch); }

Time Time::FromTimeT(time_t seconds) {
  return seconds == 0 ? Time() : Time(seconds * int64_t{1'000'000} + kUnixEpoch);
}

time_t Time::ToTimeT() const { return us_ == 0 ? 0 : (us_ - kUnixEpoch) / 1'000'000; }

void Time::LocalExplode(Exploded* out) const {
  int64_t since_1970 = us_ - kUnixEpoch;
  int64_t us_part = since_1970 % 1'000'000;
  // The remainder takes the sign of the dividend. One microsecond before 1970 becomes second -1
  // and 999,999 microseconds, not second 0 and -1.
  if (us_part < 0) us_part += 1'000'000;
  time_t seconds = (since_1970 - us_part) / 1'000'000;
  tm parts;
  localtime_r(&seconds, &parts);
  *out = {parts.tm_year + 1900,
          parts.tm_mon + 1,
          parts.tm_mday,
          parts.tm_hour,
          parts.tm_min,
          parts.tm_sec,
          static_cast<int>(us_part / 1000)};
}

TimeTicks TimeTicks::Now() { return TimeTicks(ReadClock(CLOCK_MONOTONIC)); }

}  // namespace base
