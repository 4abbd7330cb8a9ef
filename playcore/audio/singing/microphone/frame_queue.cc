/*
 * Moves list nodes between the ready list, the free list and one-frame loans, under one mutex, so
 * that frames change hands without their samples being copied.
 */
#include "playcore/audio/singing/microphone/frame_queue.h"

namespace playcore {
namespace {

constexpr size_t kMostWaiting = 6;

FrameQueue::Loan TakeFirst(std::list<webrtc::AudioFrame>* frames) {
  FrameQueue::Loan loan;
  if (!frames->empty()) loan.splice(loan.end(), *frames, frames->begin());
  return loan;
}

}  // namespace

FrameQueue::Loan FrameQueue::TakeForCapture() {
  std::lock_guard hold(mutex_);
  // With five waiting, a played frame is reused, or a new one made if none is free.
  Loan loan = TakeFirst(ready_.size() < kMostWaiting ? &free_ : &ready_);
  if (loan.empty()) loan.emplace_back();
  return loan;
}

void FrameQueue::Push(Loan captured) {
  std::lock_guard hold(mutex_);
  if (!silence_) {
    // Set once and not changed again, so the pointer from silence() stays good after the lock is
    // released.
    silence_.emplace().CopyFrom(captured.front());
    silence_->Mute();
  }
  ready_.splice(ready_.end(), captured);
}

FrameQueue::Loan FrameQueue::TakeForPlayout() {
  std::lock_guard hold(mutex_);
  return TakeFirst(&ready_);
}

void FrameQueue::Recycle(Loan used) {
  std::lock_guard hold(mutex_);
  free_.splice(free_.end(), used);
}

const webrtc::AudioFrame* FrameQueue::silence() const {
  std::lock_guard hold(mutex_);
  return silence_ ? &*silence_ : nullptr;
}

}  // namespace playcore
