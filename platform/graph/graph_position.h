// Where a graph plays: the last seek target, and the stream time since.
#pragma once

#include <mutex>

#include "platform/graph/interfaces.h"

// Any thread may read it. The graph changes it under its own lock.
class GraphPosition {
 public:
  // Stream time begins at 0 there.
  void Seek(REFERENCE_TIME target);
  // Goes on where Freeze has left off, `delay` from now. Returns the clock's
  // time at which stream time is 0.
  REFERENCE_TIME Run(IReferenceClock* clock, REFERENCE_TIME delay);
  void Freeze();
  // All streams have ended: it stands until the next Seek.
  void End();
  // Playing ends there; a seek may go beyond it. Negative for none.
  void SetStop(REFERENCE_TIME stop);

  REFERENCE_TIME Get();
  bool ended();
  REFERENCE_TIME target();

 private:
  REFERENCE_TIME StreamTime();

  std::mutex mutex_;
  REFERENCE_TIME target_ = 0;
  REFERENCE_TIME stream_time_ = 0;        // while there is no clock below
  scoped_refptr<IReferenceClock> clock_;  // while running
  REFERENCE_TIME start_ = 0;
  REFERENCE_TIME stop_ = INT64_MAX;
  bool ended_ = false;
};
