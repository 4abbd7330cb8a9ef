/*
 * Keeps closures in order of posting, and delayed ones in a heap until they are due. RunDueTasks
 * runs them with mutex_ released, so a task may post or stop; Wait sleeps until there may be work.
 * An empty closure in tasks_ marks the end of a run: Quit puts it behind the tasks that are due,
 * Stop drops what is waiting first. Functions named Locked need mutex_ held.
 */
#include "platform/base/task_queue.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>

namespace base {

bool TaskQueue::PostDelayedTask(const tracked_objects::Location&, const Closure& task,
                                TimeDelta delay) {
  if (!task) return false;
  // Declared before the guard, so if the queue is closed the copy is destroyed after the lock is
  // released.
  Closure copy = task;
  std::lock_guard hold(mutex_);
  if (closed_) return false;
  if (delay > TimeDelta()) {
    delayed_.push_back({TimeTicks::Now() + delay, next_order_++, std::move(copy)});
    // Keeps the soonest task in front, where Wait and TakeDueLocked look.
    std::push_heap(delayed_.begin(), delayed_.end());
  } else {
    tasks_.push_back(std::move(copy));
  }
  WakeLocked();
  return true;
}

bool TaskQueue::RunsTasksOnCurrentThread() const {
  return thread_.load() == std::this_thread::get_id();
}

void TaskQueue::Stop() {
  Close();
  std::unique_lock hold(mutex_);
  quitting_ = true;
  // Added directly, since posting is refused after Close.
  tasks_.push_back(nullptr);
  WakeLocked();
  // A task that stops its own queue can't wait: running_task_ stays true until that task returns.
  if (!RunsTasksOnCurrentThread()) {
    task_ended_.wait(hold, [this] { return !running_task_; });
  }
}

void TaskQueue::Quit() {
  std::lock_guard hold(mutex_);
  // A second mark would be left over and end the next run at once.
  if (quitting_) return;
  quitting_ = true;
  TakeDueLocked();
  tasks_.push_back(nullptr);
  WakeLocked();
}

bool TaskQueue::RunDueTasks() {
  std::unique_lock hold(mutex_);
  TakeDueLocked();
  // Counts only what is there now, so tasks that keep posting can't hold up the caller. A task may
  // also empty the queue through Stop; the mark left there is then met next.
  for (size_t left = tasks_.size(); left > 0 && !tasks_.empty(); --left) {
    Closure task = std::move(tasks_.front());
    tasks_.pop_front();
    if (!task) {
      quitting_ = false;
      return true;
    }
    // Set under the lock that covered the removal, so Stop can't miss a task about to run.
    running_task_ = true;
    hold.unlock();
    RunTask(std::move(task));
    hold.lock();
  }
  return false;
}

void TaskQueue::RunTask(Closure task) {
  // Also when the task throws.
  struct UnderWay {
    TaskQueue* queue;
    ~UnderWay() {
      std::lock_guard hold(queue->mutex_);
      queue->running_task_ = false;
      queue->task_ended_.notify_all();
    }
  } under_way{this};
  // What the task holds goes before the task counts as ended.
  Closure held = std::move(task);
  held();
}

void TaskQueue::Wait(std::vector<pollfd>* descriptors) {
  std::unique_lock hold(mutex_);
  // No value means to wait without end, zero not to sleep at all.
  std::optional<TimeDelta> limit;
  if (!tasks_.empty()) {
    limit = TimeDelta();
  } else if (!delayed_.empty()) {
    limit = std::max(TimeDelta(), delayed_.front().due - TimeTicks::Now());
  }
  // Polls even with a limit of zero, so waiting tasks don't hide descriptors that are ready.
  if (!descriptors->empty()) {
    Poll(descriptors, limit, &hold);
  } else if (!limit) {
    posted_.wait(hold);
  } else if (*limit > TimeDelta()) {
    posted_.wait_for(hold, std::chrono::microseconds(limit->InMicroseconds()));
  }
}

void TaskQueue::Poll(std::vector<pollfd>* descriptors, std::optional<TimeDelta> limit,
                     std::unique_lock<std::mutex>* hold) {
  if (!wake_.is_valid()) wake_.reset(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
  if (!wake_.is_valid()) {
    // Too many are open: it looks for tasks from time to time.
    const auto soon = TimeDelta::FromMilliseconds(10);
    limit = std::min(limit.value_or(soon), soon);
  }
  // Set before the lock goes: a post that comes before ppoll then writes to wake_, which stays
  // readable and ends the wait at once.
  polling_ = true;
  hold->unlock();
  const int64_t us = limit.value_or(TimeDelta()).InMicroseconds();
  // 1,500,000 microseconds become 1 second and 500,000,000 nanoseconds.
  const timespec wait{us / 1'000'000, us % 1'000'000 * 1000};
  descriptors->push_back({wake_.get(), POLLIN, 0});
  if (ppoll(descriptors->data(), descriptors->size(), limit ? &wait : nullptr, nullptr) < 0) {
    // After an error, such as a signal, the caller must not act on old results.
    for (pollfd& descriptor : *descriptors) descriptor.revents = 0;
  }
  descriptors->pop_back();
  hold->lock();
  polling_ = false;
  uint64_t wakes;
  // Sets the counter back to zero, or the next poll would return immediately. It doesn't block
  // when nobody wrote.
  [[maybe_unused]] ssize_t got = read(wake_.get(), &wakes, sizeof(wakes));
}

void TaskQueue::Close() {
  // Declared before the guard: a task that is destroyed may post another one,
  // which takes the lock.
  std::deque<Closure> tasks;
  std::vector<Delayed> delayed;
  std::lock_guard hold(mutex_);
  closed_ = true;
  tasks.swap(tasks_);
  delayed.swap(delayed_);
}

void TaskQueue::TakeDueLocked() {
  if (delayed_.empty()) return;
  TimeTicks now = TimeTicks::Now();
  while (!delayed_.empty() && delayed_.front().due <= now) {
    std::pop_heap(delayed_.begin(), delayed_.end());
    tasks_.push_back(std::move(delayed_.back().task));
    delayed_.pop_back();
  }
}

void TaskQueue::WakeLocked() {
  posted_.notify_one();
  // Clearing the flag makes many posts during one poll write only once.
  if (!std::exchange(polling_, false)) return;
  uint64_t one = 1;
  [[maybe_unused]] ssize_t written = write(wake_.get(), &one, sizeof(one));
}

}  // namespace base
