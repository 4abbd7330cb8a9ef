/*
 * Sifts the events of filters and queues what the host should hear. Report decides under mutex_,
 * then Push queues the event and calls the host under notify_mutex_. An abort between BeginRun and
 * EndRun waits for the outcome. ExpectEnds must name the renderers first: with an empty set a
 * single EC_COMPLETE passes.
 */
#include "platform/graph/graph_events.h"

#include <utility>

void GraphEvents::Report(LONG code, intptr_t param1, intptr_t param2) {
  {
    std::lock_guard hold(mutex_);
    if (code == EC_COMPLETE) {
      unfinished_.erase(param2);
      if (end_reported_ || !unfinished_.empty()) return;
      end_reported_ = true;
      param2 = 0;
    } else if (code == EC_ERRORABORT || code == EC_SNDDEV_OUT_ERROR) {
      if (starting_) {
        if (!abort_while_starting_) abort_while_starting_ = Event{code, param1, param2};
        return;
      }
      if (std::exchange(abort_reported_, true)) return;
    }
  }
  // Called without mutex_, so the closure may call back into this class.
  if (code == EC_COMPLETE) on_end_();
  Push({code, param1, param2});
}

void GraphEvents::Push(const Event& event) {
  {
    std::lock_guard hold(mutex_);
    events_.push_back(event);
  }
  std::lock_guard hold(notify_mutex_);
  if (on_events_) on_events_();
}

void GraphEvents::ExpectEnds(std::set<intptr_t> renderers) {
  {
    std::lock_guard hold(mutex_);
    renderers_ = std::move(renderers);
  }
  ForgetEnds();
}

void GraphEvents::ForgetEnds() {
  std::lock_guard hold(mutex_);
  unfinished_ = renderers_;
  end_reported_ = false;
  std::erase_if(events_, [](const Event& event) { return event.code == EC_COMPLETE; });
}

void GraphEvents::BeginRun() {
  std::lock_guard hold(mutex_);
  starting_ = true;
}

void GraphEvents::EndRun(bool worked) {
  std::optional<Event> abort;
  {
    std::lock_guard hold(mutex_);
    starting_ = false;
    if (worked) abort_reported_ = false;
    abort = std::exchange(abort_while_starting_, std::nullopt);
    // The flag is cleared first, so after a Run that worked the held abort passes; after a failed
    // one it is dropped if an abort was already reported.
    if (!abort || std::exchange(abort_reported_, true)) return;
  }
  Push(*abort);
}

HRESULT GraphEvents::Get(LONG* code, intptr_t* param1, intptr_t* param2) {
  if (!code || !param1 || !param2) return E_POINTER;
  std::lock_guard hold(mutex_);
  if (events_.empty()) return E_ABORT;
  *code = events_.front().code;
  *param1 = events_.front().param1;
  *param2 = events_.front().param2;
  events_.pop_front();
  return S_OK;
}

void GraphEvents::SetNotify(base::Closure on_events) {
  // Push calls the host under the same lock, so once this returns the old closure is neither
  // running nor called again. The closure itself must not call SetNotify.
  std::lock_guard notify(notify_mutex_);
  on_events_ = std::move(on_events);
  if (!on_events_) return;
  bool waiting;
  {
    std::lock_guard hold(mutex_);
    waiting = !events_.empty();
  }
  if (waiting) on_events_();
}
