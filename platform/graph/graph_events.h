// The events of a graph, from the filters that report to the host that reads.
#pragma once

#include <deque>
#include <mutex>
#include <optional>
#include <set>

#include "platform/graph/filter_graph.h"

// Any thread may call it; it takes no lock but its own two.
class GraphEvents {
 public:
  // `on_end` is called when all streams have ended, before the host hears of it.
  explicit GraphEvents(base::Closure on_end) : on_end_(std::move(on_end)) {}

  // From a filter. What the host needn't know stays here:
  // - EC_COMPLETE comes once, when every renderer has sent it;
  // - an abort comes once, and again only after a Run has worked. Each one makes
  //   the host try to recover until it succeeds.
  void Report(LONG code, intptr_t param1, intptr_t param2);

  // The filters that will report the end, for the streams that start now.
  void ExpectEnds(std::set<intptr_t> renderers);
  // The streams start anew: an end that nobody has read yet never was.
  void ForgetEnds();

  // Around a Run.
  void BeginRun();
  void EndRun(bool worked);

  HRESULT Get(LONG* code, intptr_t* param1, intptr_t* param2);
  void SetNotify(base::Closure on_events);

 private:
  struct Event {
    LONG code;
    intptr_t param1;
    intptr_t param2;
  };

  void Push(const Event& event);

  const base::Closure on_end_;

  std::mutex mutex_;
  std::deque<Event> events_;
  std::set<intptr_t> renderers_;
  std::set<intptr_t> unfinished_;
  bool end_reported_ = false;
  bool abort_reported_ = false;
  bool starting_ = false;
  std::optional<Event> abort_while_starting_;

  // Held while the host is called, never together with the first.
  std::mutex notify_mutex_;
  base::Closure on_events_;
};
