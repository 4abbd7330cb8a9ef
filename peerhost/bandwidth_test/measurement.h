// What both bandwidth tests are: steps with pauses between them on a thread of their own, and one
// figure at the end.
#pragma once

#include <functional>
#include <stop_token>
#include <string>

#include "peerhost/bandwidth_test/bandwidth_waits.h"
#include "platform/base/thread.h"

namespace zenmo_network {

// Belongs to one thread at a time. It is never stopped or destroyed from its own callback.
class Measurement {
 public:
  // On the test's thread, or within Start when the system gives none.
  using Callback = std::function<void(int figure)>;

  // Both before Start.
  void set_callback(Callback callback) { on_result_ = std::move(callback); }
  void set_waits(const BandwidthWaits& waits) { waits_ = waits; }

  // Also after Stop.
  void Start();
  // Ends the step under way, which may still report. Later ones are dropped.
  void Stop();

 protected:
  explicit Measurement(std::string thread_name);
  // A derived class calls Stop in its own destructor, while its part still stands.
  ~Measurement() = default;

  virtual void FirstStep() = 0;

  // For the steps.
  void PostStep(const base::Closure& step, base::TimeDelta delay);
  void Report(int figure) const;
  const BandwidthWaits& waits() const { return waits_; }
  std::stop_token stop_token() const { return stop_.get_token(); }

 private:
  Callback on_result_;
  BandwidthWaits waits_;
  std::stop_source stop_;
  base::Thread thread_;
};

}  // namespace zenmo_network
