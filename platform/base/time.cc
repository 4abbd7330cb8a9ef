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

bool Time::FromString(std::string_view text, Time* out) {
  size_t at = 0;
  auto accept = [&](char c) { return at < text.size() && text[at] == c && ++at; };
  auto number = [&](int digits, int lowest, int highest, int* value) {
    *value = 0;
    for (; digits > 0; --digits, ++at) {
      if (at == text.size() || text[at] < '0' || text[at] > '9') return false;
      *value = *value * 10 + (text[at] - '0');
    }
    return *value >= lowest && *value <= highest;
  };
  tm parts{};
  parts.tm_isdst = -1;
  bool utc = false;
  int64_t microseconds = 0;
  if (!number(4, 1601, 9999, &parts.tm_year) || !accept('-') || !number(2, 1, 12, &parts.tm_mon) ||
      !accept('-') || !number(2, 1, 31, &parts.tm_mday)) {
    return false;
  }
  if (accept('T') || accept(' ')) {
    if (!number(2, 0, 23, &parts.tm_hour) || !accept(':') || !number(2, 0, 59, &parts.tm_min) ||
        !accept(':') || !number(2, 0, 60, &parts.tm_sec)) {
      return false;
    }
    if (accept('.')) {
      int digit;
      for (int64_t unit = 100'000; number(1, 0, 9, &digit); unit /= 10)
        microseconds += digit * unit;
    }
    utc = accept('Z');
  }
  if (at != text.size()) return false;
  parts.tm_year -= 1900;
  parts.tm_mon -= 1;
  time_t seconds = utc ? timegm(&parts) : mktime(&parts);
  *out = Time(seconds * int64_t{1'000'000} + microseconds + kUnixEpoch);
  return true;
}

void Time::LocalExplode(Exploded* out) const {
  int64_t since_1970 = us_ - kUnixEpoch;
  int64_t us_part = since_1970 % 1'000'000;
  if (us_part < 0) us_part += 1'000'000;
  time_t seconds = (since_1970 - us_part) / 1'000'000;
  tm parts;
  localtime_r(&seconds, &parts);
  *out = {parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_wday, parts.tm_mday,
          parts.tm_hour,        parts.tm_min,     parts.tm_sec,  static_cast<int>(us_part / 1000)};
}

TimeTicks TimeTicks::Now() { return TimeTicks(ReadClock(CLOCK_MONOTONIC)); }

}  // namespace base
