#include "playcore/formats/splitter/parallel_coordinator.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <thread>

namespace playcore {
namespace {

// The slowest pin has delivered nothing yet.
constexpr int64_t kNothing = std::numeric_limits<int64_t>::min();

}  // namespace

ParallelCooperator::ParallelCooperator(ParallelCoordinator* coordinator)
    : coordinator_(coordinator), id_(++coordinator->cooperators_) {}

void ParallelCooperator::Restart() {
  time_ = kNothing;
  coordinator_->slowest_time_ = kNothing;
  coordinator_->slowest_ = id_;
  // The times begin anew, or the reader would take the old ones for a lead.
  coordinator_->leader_time_ = 0;
}

bool ParallelCooperator::Update(int64_t time) {
  time = std::max<int64_t>(time, 0);
  time_ = time;
  const int64_t slowest = coordinator_->slowest_time_;
  if (coordinator_->slowest_ == id_ || time < slowest) {
    coordinator_->slowest_time_ = time;
    coordinator_->slowest_ = id_;
  }
  const int64_t leader = coordinator_->leader_time_;
  if (coordinator_->leader_ == id_) coordinator_->leader_time_ = time;
  if (time <= leader) return false;
  coordinator_->leader_ = id_;
  coordinator_->leader_time_ = time;
  return Wait(slowest);
}

bool ParallelCooperator::Wait(int64_t slowest) {
  if (slowest == kNothing) return false;
  const int64_t steps = (time_ - slowest) >> 22;  // of about 0.42 s
  if (steps < 1) return false;
  std::this_thread::sleep_for(std::chrono::milliseconds(std::min<int64_t>(steps, 4)));
  return true;
}

}  // namespace playcore
