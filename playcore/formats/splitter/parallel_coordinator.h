// Keeps the streams of one splitter side by side: a pin that runs ahead of the
// slowest one waits a little with every sample.
#pragma once

#include <atomic>
#include <cstdint>

namespace playcore {

// One for each splitter. The delivery threads write, the demultiplexing thread
// reads; pacing only needs approximate values, so nothing is locked. Times are
// in units of 100 ns.
class ParallelCoordinator {
 public:
  // How far the stream in front has been delivered.
  int64_t leader_time() const { return leader_time_; }

 private:
  friend class ParallelCooperator;

  std::atomic<int32_t> cooperators_{0};
  std::atomic<int32_t> leader_{0};
  std::atomic<int32_t> slowest_{0};
  std::atomic<int64_t> leader_time_{0};
  std::atomic<int64_t> slowest_time_{0};
};

// One for each output pin.
class ParallelCooperator {
 public:
  explicit ParallelCooperator(ParallelCoordinator* coordinator);

 protected:
  virtual ~ParallelCooperator() = default;

  // A new segment begins: nobody waits until this pin has delivered again.
  void Restart();
  // The pin is about to deliver what ends at `time`. True when it has waited.
  bool Update(int64_t time);
  virtual bool Wait(int64_t slowest);
  bool IsAlone() const { return coordinator_->cooperators_ == 1; }

 private:
  ParallelCoordinator* const coordinator_;
  const int32_t id_;
  std::atomic<int64_t> time_{0};
};

}  // namespace playcore
