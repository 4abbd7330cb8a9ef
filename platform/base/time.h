// Points in time and spans between them, in microseconds.
#pragma once

#include <compare>
#include <cstdint>
#include <ctime>
#include <string_view>

namespace base {

// A signed span. The constructor from a bare number is private, so callers have to name the unit.
// Sums and products are plain 64-bit arithmetic and must stay within about 292,000 years.
class TimeDelta {
 public:
  constexpr TimeDelta() = default;
  static constexpr TimeDelta FromMicroseconds(int64_t us) { return TimeDelta(us); }
  static constexpr TimeDelta FromMilliseconds(int64_t ms) { return TimeDelta(ms * 1000); }
  static constexpr TimeDelta FromSeconds(int64_t s) { return TimeDelta(s * 1'000'000); }
  static constexpr TimeDelta FromMinutes(int64_t m) { return FromSeconds(m * 60); }
  static constexpr TimeDelta FromHours(int64_t h) { return FromSeconds(h * 3600); }
  static constexpr TimeDelta FromDays(int64_t d) { return FromSeconds(d * 86400); }

  // Parts of a unit are cut off.
  constexpr int64_t InMicroseconds() const { return us_; }
  // The cut is toward zero: -1500 microseconds are -1 millisecond, not -2.
  constexpr int64_t InMilliseconds() const { return us_ / 1000; }
  constexpr int64_t InSeconds() const { return us_ / 1'000'000; }
  // Keeps the fraction: 1,500,000 microseconds give 1.5.
  constexpr double InSecondsF() const { return static_cast<double>(us_) / 1e6; }

  constexpr TimeDelta operator+(TimeDelta other) const { return TimeDelta(us_ + other.us_); }
  constexpr TimeDelta operator-(TimeDelta other) const { return TimeDelta(us_ - other.us_); }
  constexpr TimeDelta operator-() const { return TimeDelta(-us_); }
  constexpr TimeDelta operator*(int64_t factor) const { return TimeDelta(us_ * factor); }
  // Cuts toward zero as well; the divisor must not be 0.
  constexpr TimeDelta operator/(int64_t divisor) const { return TimeDelta(us_ / divisor); }
  constexpr TimeDelta& operator+=(TimeDelta other) { return *this = *this + other; }
  constexpr TimeDelta& operator-=(TimeDelta other) { return *this = *this - other; }
  // Compares the microseconds, and brings == along with the ordering.
  constexpr auto operator<=>(const TimeDelta&) const = default;

 private:
  explicit constexpr TimeDelta(int64_t us) : us_(us) {}
  int64_t us_ = 0;
};

// The wall clock: microseconds since 1601-01-01 UTC; 0 is no time at all.
// Hosts store the number.
class Time {
 public:
  struct Exploded {
    // The full year, such as 2016, not the years since 1900 that tm holds.
    int year;
    int month;  // 1 to 12
    int day_of_month;
    int hour;
    int minute;
    int second;
    int millisecond;
  };

  constexpr Time() = default;
  static Time Now();
  // Takes the number as it is, counted from 1601, so a stored ToInternalValue comes back
  // unchanged. Unix seconds go through FromTimeT.
  static constexpr Time FromInternalValue(int64_t us) { return Time(us); }
  constexpr int64_t ToInternalValue() const { return us_; }
  // Seconds since 1970; 0 and no time stand for each other.
  static Time FromTimeT(time_t seconds);
  time_t ToTimeT() const;

  // Uses the time zone of the process and overwrites all of `out`.
  void LocalExplode(Exploded* out) const;

  constexpr bool is_null() const { return us_ == 0; }
  // No check for a null time: adding a second to one gives a moment in 1601 that is no longer
  // null.
  constexpr Time operator+(TimeDelta span) const { return Time(us_ + span.InMicroseconds()); }
  constexpr Time operator-(TimeDelta span) const { return Time(us_ - span.InMicroseconds()); }
  constexpr TimeDelta operator-(Time other) const {
    return TimeDelta::FromMicroseconds(us_ - other.us_);
  }
  constexpr auto operator<=>(const Time&) const = default;

 private:
  explicit constexpr Time(int64_t us) : us_(us) {}
  int64_t us_ = 0;
};

// A clock that only runs forward, for measuring.
class TimeTicks {
 public:
  // Zero serves as "not set". The clock's starting point is arbitrary, so only differences between
  // two readings mean anything.
  constexpr TimeTicks() = default;
  // On Linux this clock stands still while the system is suspended, so a span measured across that
  // is shorter than on the wall clock.
  static TimeTicks Now();

  constexpr bool is_null() const { return us_ == 0; }
  constexpr TimeTicks operator+(TimeDelta span) const {
    return TimeTicks(us_ + span.InMicroseconds());
  }
  constexpr TimeTicks operator-(TimeDelta span) const {
    return TimeTicks(us_ - span.InMicroseconds());
  }
  // Negative when `other` is later. Timer builds on this: a not_before that was never set, minus
  // Now, is below zero, and the task runs at once.
  constexpr TimeDelta operator-(TimeTicks other) const {
    return TimeDelta::FromMicroseconds(us_ - other.us_);
  }
  constexpr auto operator<=>(const TimeTicks&) const = default;

 private:
  explicit constexpr TimeTicks(int64_t us) : us_(us) {}
  int64_t us_ = 0;
};

}  // namespace base
