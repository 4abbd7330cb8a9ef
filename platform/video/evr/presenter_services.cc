/*
 * Gives the presenter the stream time and passes its events on to the filter. Run and Pause switch
 * the time between a live clock and a frozen value. The end of the stream advances from expected
 * to reached to reported, and the last step waits until the filter runs; Rewind starts this anew.
 */
#include "platform/video/evr/presenter_services.h"

#include "platform/graph/system_time.h"

namespace video {

void PresenterServices::Run(scoped_refptr<IReferenceClock> clock, REFERENCE_TIME start) {
  std::lock_guard hold(mutex_);
  running_ = true;
  clock_ = std::move(clock);
  start_ = start;
  // The end may have been reached while paused; it is reported now.
  ReportEndIfDue();
}

void PresenterServices::Pause() {
  std::lock_guard hold(mutex_);
  // Read before clock_ is dropped, as StreamTime needs it.
  frozen_time_ = StreamTime();
  running_ = false;
  clock_ = nullptr;
}

void PresenterServices::ExpectEnd() {
  std::lock_guard hold(mutex_);
  if (end_ == End::kNotYet) end_ = End::kExpected;
}

void PresenterServices::Rewind() {
  std::lock_guard hold(mutex_);
  frozen_time_ = 0;
  end_ = End::kNotYet;
}

void PresenterServices::ForgetFilter() {
  std::lock_guard hold(mutex_);
  filter_ = nullptr;
}

bool PresenterServices::TakeDisplayChange() {
  std::lock_guard hold(mutex_);
  return std::exchange(display_changed_, false);
}

REFERENCE_TIME PresenterServices::StreamTime() {
  REFERENCE_TIME now = 0;
  // With a start of 5000000 and a clock at 8000000, the stream time is 3000000.
  return clock_ && SUCCEEDED(clock_->GetTime(&now)) ? now - start_ : frozen_time_;
}

HRESULT PresenterServices::GetCorrelatedTime(LONGLONG* clock_time, LONGLONG* system_time) {
  if (!clock_time || !system_time) return E_POINTER;
  std::lock_guard hold(mutex_);
  if (running_ && !clock_) return VFW_E_NO_CLOCK;
  *clock_time = StreamTime();
  *system_time = SystemTime();
  return S_OK;
}

HRESULT PresenterServices::Notify(LONG code, intptr_t param1, intptr_t param2) {
  std::lock_guard hold(mutex_);
  if (code == EC_DISPLAY_CHANGED) {
    display_changed_ = true;
  } else if (code == EC_COMPLETE) {
    // An EC_COMPLETE that comes too early or a second time changes nothing.
    if (end_ == End::kExpected) end_ = End::kReached;
    ReportEndIfDue();
  } else if (filter_) {
    // The lock is held during the call, so ForgetFilter cannot return while the filter is in use.
    filter_->NotifyEvent(code, param1, param2);
  }
  return S_OK;
}

void PresenterServices::ReportEndIfDue() {
  if (end_ != End::kReached || !running_ || !filter_) return;
  end_ = End::kReported;
  filter_->NotifyEvent(EC_COMPLETE, S_OK, 0);
}

}  // namespace video
