/*
 * Paces a source by the system's time. WaitForRoom sleeps for a turn and asks for the frames that
 * are due but not played; the caller answers with Play or PlayGap. Lateness gathers in late_ until
 * it reaches half a second, and then all that is overdue becomes silence at once.
 */
#include "platform/sound/silent_device.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace sound {
namespace {

constexpr int kTurnMs = 10;

}  // namespace

HRESULT SilentOutput::WaitForRoom(int* frames) {
  if (start_.is_null()) start_ = base::TimeTicks::Now();
  std::this_thread::sleep_for(std::chrono::milliseconds(kTurnMs));
  const int64_t elapsed = (base::TimeTicks::Now() - start_).InMicroseconds();
  // Reckoned from the start and not from the last turn, so that rounding errors don't add up. At
  // 48000 frames a second, 10 ms make 480.
  const int64_t due = elapsed * format_.frame_rate() / 1'000'000;
  // When this thread oversleeps, that is no fault of the source.
  turn_ = std::min<int64_t>(due - due_, format_.frame_rate() / 20);
  due_ = due;
  *frames = static_cast<int>(std::min<int64_t>(due_ - played_, format_.frame_rate()));
  return S_OK;
}

HRESULT SilentOutput::Play(const void*, int frames) {
  played_ += frames;
  // Sound that catches up lowers the lateness, down to 0 when nothing is overdue. It never raises
  // it.
  late_ = std::clamp<int64_t>(due_ - played_, 0, late_);
  in_gap_ = false;
  return S_OK;
}

HRESULT SilentOutput::PlayGap(int frames, Gap gap) {
  if (gap == Gap::kLate && !in_gap_) {
    late_ += std::min<int64_t>(turn_, frames);
    // Nothing counts as played here, so the next WaitForRoom asks for these frames again. At 48000
    // frames a second, the gap begins at 24000.
    if (late_ < format_.frame_rate() / 2) return S_OK;
    in_gap_ = true;
  }
  const int64_t silence = std::max<int64_t>(frames, due_ - played_);
  played_ += silence;
  late_ = 0;
  OnSilence(silence);
  return S_OK;
}

base::TimeDelta SilentOutput::latency() const { return base::TimeDelta::FromMilliseconds(kTurnMs); }

std::unique_ptr<PcmOutput> SilentDevice::Open(const PcmFormat& format, HRESULT* result) {
  *result = S_OK;
  return std::make_unique<SilentOutput>(format);
}

}  // namespace sound
