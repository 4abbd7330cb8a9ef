/*
 * Answers a host's seeking calls with times in units of 100 ns, the one format it accepts. The
 * getters read stored values, while SetPositions turns the caller's flags into absolute times and
 * passes the move to SetPositionImpl. A negative stop position means that none is set, and the
 * duration then takes its place.
 */
#include "playcore/formats/splitter/media_seeking.h"

#include <algorithm>

#include "platform/graph/media_time.h"

namespace playcore {
namespace {

constexpr DWORD kCapabilities = AM_SEEKING_CanSeekAbsolute | AM_SEEKING_CanSeekForwards |
                                AM_SEEKING_CanSeekBackwards | AM_SEEKING_CanGetStopPos |
                                AM_SEEKING_CanGetDuration;

// T is deduced from both arguments, so they must agree exactly. That is why callers load atomics
// first and write int64_t{0} for a plain zero.
template <class T>
HRESULT Give(T* out, T value) {
  if (!out) return E_POINTER;
  *out = value;
  return S_OK;
}

// Far beyond any song, and sums of such times still fit their type.
int64_t Within(int64_t time) { return std::clamp(time, -kLargestTime, kLargestTime); }

// `position` is what a caller hands in under the positioning flags.
int64_t NewPosition(DWORD positioning, int64_t position, int64_t relative_to,
                    int64_t incremental_to) {
  // Both parts of a sum are clamped beforehand, so it cannot overflow. The sum itself may pass
  // kLargestTime; it is clamped when it next serves as a base. Callers leave out the mode without
  // positioning, so the default is the incremental one.
  switch (positioning) {
    case AM_SEEKING_AbsolutePositioning: return Within(position);
    case AM_SEEKING_RelativePositioning: return Within(relative_to) + Within(position);
    default: return Within(incremental_to) + Within(position);
  }
}

}  // namespace

HRESULT MediaSeeking::GetCapabilities(DWORD* out) { return Give(out, kCapabilities); }

HRESULT MediaSeeking::CheckCapabilities(DWORD* capabilities) {
  if (!capabilities) return E_POINTER;
  if (*capabilities == 0 || *capabilities == kCapabilities) return S_OK;
  return *capabilities & kCapabilities ? S_FALSE : E_FAIL;
}

HRESULT MediaSeeking::IsFormatSupported(const GUID* format) {
  if (!format) return E_POINTER;
  return *format == TIME_FORMAT_MEDIA_TIME ? S_OK : S_FALSE;
}

HRESULT MediaSeeking::QueryPreferredFormat(GUID* out) { return Give(out, TIME_FORMAT_MEDIA_TIME); }

HRESULT MediaSeeking::GetTimeFormat(GUID* out) { return Give(out, TIME_FORMAT_MEDIA_TIME); }

HRESULT MediaSeeking::IsUsingTimeFormat(const GUID* format) { return IsFormatSupported(format); }

HRESULT MediaSeeking::SetTimeFormat(const GUID* format) {
  return format && *format == TIME_FORMAT_MEDIA_TIME ? S_OK : E_INVALIDARG;
}

HRESULT MediaSeeking::GetDuration(LONGLONG* out) { return Give(out, duration_.load()); }

HRESULT MediaSeeking::GetStopPosition(LONGLONG* out) { return Give(out, StopOrDuration()); }

int64_t MediaSeeking::StopOrDuration() const {
  return stop_position_ < 0 ? duration_ : stop_position_;
}

HRESULT MediaSeeking::SetPositions(LONGLONG* current, DWORD current_flags, LONGLONG* stop,
                                   DWORD stop_flags) {
  const DWORD current_mode = current_flags & AM_SEEKING_PositioningBitsMask;
  const DWORD stop_mode = stop_flags & AM_SEEKING_PositioningBitsMask;
  // Checked before anything changes, so a failed call leaves the old positions in place.
  if ((current_mode && !current) || (stop_mode && !stop)) return E_POINTER;

  const int64_t old_current = current_position_;
  const int64_t old_stop = stop_position_;
  int64_t target = kStay;
  if (current_mode) target = NewPosition(current_mode, *current, old_current, old_current);
  // With no stop set and a duration of 200'000'000, a relative -50'000'000 gives 150'000'000. The
  // new stop is stored before SetPositionImpl runs. If only the stop changes, the target remains
  // kStay; setting the same stop again causes no seek.
  if (stop_mode) stop_position_ = NewPosition(stop_mode, *stop, StopOrDuration(), old_current);
  // Wherever the reading is, the sound may be somewhere else.
  if (current_mode || stop_position_ != old_stop) SetPositionImpl(target);
  return S_OK;
}

HRESULT MediaSeeking::GetPositions(LONGLONG* current, LONGLONG* stop) {
  if (current) *current = current_position_;
  if (stop) *stop = StopOrDuration();
  return S_OK;
}

HRESULT MediaSeeking::GetAvailable(LONGLONG* earliest, LONGLONG* latest) {
  // earliest may be null, but latest may not: without it the answer is E_POINTER, though earliest
  // has been filled.
  if (earliest) *earliest = 0;
  return Give(latest, current_position_.load());
}

HRESULT MediaSeeking::SetRate(double rate) {
  // Written as a negation so that NaN is refused along with zero and negative rates.
  if (!(rate > 0)) return E_INVALIDARG;
  rate_ = rate;
  return S_OK;
}

HRESULT MediaSeeking::GetRate(double* out) { return Give(out, rate_.load()); }

HRESULT MediaSeeking::GetPreroll(LONGLONG* out) { return Give(out, int64_t{0}); }

}  // namespace playcore
