#include "platform/base/time.h"

#include <regex>
#include <string>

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
  static const std::regex form(
      R"((\d{4})-(\d\d)-(\d\d)(?:[T ](\d\d):(\d\d):(\d\d)(?:\.(\d{1,6})\d*)?(Z)?)?)");
  std::cmatch found;
  if (!std::regex_match(text.data(), text.data() + text.size(), found, form)) return false;
  auto number = [&found](int group) { return found[group].matched ? std::stoi(found[group]) : 0; };
  tm parts{};
  parts.tm_year = number(1) - 1900;
  parts.tm_mon = number(2) - 1;
  parts.tm_mday = number(3);
  parts.tm_hour = number(4);
  parts.tm_min = number(5);
  parts.tm_sec = number(6);
  parts.tm_isdst = -1;
  if (parts.tm_mon < 0 || parts.tm_mon > 11 || parts.tm_mday < 1 || parts.tm_mday > 31 ||
      parts.tm_hour > 23 || parts.tm_min > 59 || parts.tm_sec > 60) {
    return false;
  }
  int64_t microseconds = std::stoi((found[7].str() + "000000").substr(0, 6));
  time_t seconds = found[8].matched ? timegm(&parts) : mktime(&parts);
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

Time Time::FromLocalExploded(const Exploded& from) {
  tm parts{};
  parts.tm_year = from.year - 1900;
  parts.tm_mon = from.month - 1;
  parts.tm_mday = from.day_of_month;
  parts.tm_hour = from.hour;
  parts.tm_min = from.minute;
  parts.tm_sec = from.second;
  parts.tm_isdst = -1;
  return Time(mktime(&parts) * int64_t{1'000'000} + kUnixEpoch + from.millisecond * 1000);
}

TimeTicks TimeTicks::Now() { return TimeTicks(ReadClock(CLOCK_MONOTONIC)); }

uint32_t GetTickCount() { return static_cast<uint32_t>(ReadClock(CLOCK_MONOTONIC) / 1000); }

}  // namespace base
