// A worker thread that runs every task that it has accepted.
#pragma once

#include <mutex>
#include <string>
#include <utility>

#include "playcore/common/se_translated_thread.h"

namespace playcore {

// It starts at once. Any thread may post; one thread at a time closes, and never its own.
class ClosableThread {
 public:
  explicit ClosableThread(std::string name) : thread_(std::move(name)) {
    open_ = thread_.Start();
    runner_ = thread_.task_runner();
  }

  // False when it has been closed, or the system gave no thread.
  bool IsOpen() const {
    std::lock_guard hold(mutex_);
    return open_;
  }
  bool IsCurrent() const { return runner_ && runner_->RunsTasksOnCurrentThread(); }

  // False, and the task doesn't run, unless it is open.
  bool Post(const tracked_objects::Location& from_here, const base::Closure& task) {
    std::lock_guard hold(mutex_);
    return open_ && runner_->PostTask(from_here, task);
  }

  // Refuses further tasks, runs the accepted ones and then `last`, and waits for that.
  // A second call does nothing.
  void Close(const tracked_objects::Location& from_here, const base::Closure& last) {
    {
      std::lock_guard hold(mutex_);
      if (!std::exchange(open_, false)) return;
    }
    runner_->PostTask(from_here, last);
    thread_.Stop();
  }

 private:
  mutable std::mutex mutex_;
  bool open_;
  scoped_refptr<base::SequencedTaskRunner> runner_;
  SETranslatedThread thread_;
};

}  // namespace playcore
