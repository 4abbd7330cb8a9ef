// The tasks of one loop, and how it sleeps until there are some.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "platform/base/files.h"
#include "platform/base/task_runner.h"

struct pollfd;

namespace base {

// Posting is for any thread, the rest for the loop's own.
class TaskQueue : public SequencedTaskRunner {
 public:
  bool PostDelayedTask(const tracked_objects::Location& from_here, const Closure& task,
                       TimeDelta delay) override;
  bool RunsTasksOnCurrentThread() const override;
  // Drops what hasn't begun, ends the loop, and waits for the task under way
  // unless it is the caller itself.
  void Stop() override;

  // Ends the loop behind all tasks that are due by now.
  void Quit();

  // Runs the tasks that were due when it was called; true at the end of the loop.
  bool RunDueTasks();
  // Sleeps until a task is due or a descriptor is ready.
  void Wait(std::vector<pollfd>* descriptors);
  // Drops all tasks and refuses new ones.
  void Close();
  // The loop has gone; its thread's id may be given out again.
  void ForgetThread() { thread_ = std::thread::id(); }

 private:
  struct Delayed {
    TimeTicks due;
    uint64_t order;
    Closure task;
    // The heap keeps its largest element in front: the one due first.
    bool operator<(const Delayed& other) const {
      return due != other.due ? due > other.due : order > other.order;
    }
  };

  ~TaskQueue() override = default;
  void RunTask(Closure task);
  void Poll(std::vector<pollfd>* descriptors, std::optional<TimeDelta> limit,
            std::unique_lock<std::mutex>* hold);
  void TakeDueLocked();
  void WakeLocked();

  std::atomic<std::thread::id> thread_{std::this_thread::get_id()};

  std::mutex mutex_;
  std::condition_variable posted_;
  std::condition_variable task_ended_;
  std::deque<Closure> tasks_;  // an empty one ends the loop
  std::vector<Delayed> delayed_;
  uint64_t next_order_ = 0;
  bool quitting_ = false;
  bool running_task_ = false;
  bool closed_ = false;
  // Ends a wait for descriptors. Loops that watch none need none.
  ScopedFD wake_;
  bool polling_ = false;
};

}  // namespace base
