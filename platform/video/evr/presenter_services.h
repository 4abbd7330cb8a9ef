// The clock and the event sink that the EVR hands to its presenter.
#pragma once

#include <mutex>

#include "platform/graph/base_filter.h"
#include "platform/video/evr/evr_interfaces.h"

namespace video {

// Any thread may call it. It never calls the presenter.
//
// The presenter's EC_COMPLETE reaches the graph as the filter's own: once, after the end
// of the stream, and only while running.
class PresenterServices : public zenmo::Implements<IMFClock, IMediaEventSink> {
 public:
  explicit PresenterServices(base_classes_port::BaseFilter* filter) : filter_(filter) {}

  // What happens to the filter. Stream time is 0 at `start`; the clock may be null.
  void Run(scoped_refptr<IReferenceClock> clock, REFERENCE_TIME start);
  void Pause();
  void ExpectEnd();
  // A flush or a stop: the stream begins anew.
  void Rewind();
  void ForgetFilter();

  // Whether the presenter has told of a new display since the last question.
  bool TakeDisplayChange();

  HRESULT GetCorrelatedTime(LONGLONG* clock_time, LONGLONG* system_time) override;
  HRESULT Notify(LONG code, intptr_t param1, intptr_t param2) override;

 private:
  enum class End { kNotYet, kExpected, kReached, kReported };

  // Both under the lock.
  REFERENCE_TIME StreamTime();
  void ReportEndIfDue();

  std::mutex mutex_;
  base_classes_port::BaseFilter* filter_;
  bool running_ = false;
  scoped_refptr<IReferenceClock> clock_;  // while running
  REFERENCE_TIME start_ = 0;
  REFERENCE_TIME frozen_time_ = 0;
  End end_ = End::kNotYet;
  bool display_changed_ = false;
};

}  // namespace video
