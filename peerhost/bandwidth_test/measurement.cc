#include "peerhost/bandwidth_test/measurement.h"

#include "peerhost/bandwidth_test/shortest_time.h"
#include "platform/base/message_loop.h"

namespace zenmo_network {

Measurement::Measurement(std::string thread_name) : thread_(std::move(thread_name)) {
  thread_.Start();
}

void Measurement::Start() {
  if (!thread_.IsRunning() && !thread_.Start()) return Report(kNoFigure);
  stop_ = std::stop_source();
  thread_.task_runner()->PostDelayedTask(
      FROM_HERE, [this] { FirstStep(); }, waits_.before_first_step);
}

void Measurement::Stop() {
  stop_.request_stop();
  thread_.Stop();
}

void Measurement::PostStep(const base::Closure& step, base::TimeDelta delay) {
  // Not through `thread_`, which the owner may be stopping.
  base::MessageLoop::current()->task_runner()->PostDelayedTask(FROM_HERE, step, delay);
}

void Measurement::Report(int figure) const {
  if (on_result_) on_result_(figure);
}

}  // namespace zenmo_network
