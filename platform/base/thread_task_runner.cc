/*
 * Gives a task runner a thread of its own and hands posted tasks to that thread's loop. Stop joins
 * the thread when called from outside, but from one of its tasks it can only end the loop. The
 * destructor then leaves the join to a helper thread.
 */
#include <memory>
#include <mutex>
#include <thread>

#include "platform/base/thread.h"

namespace base {
namespace {

// Its thread ends with the last reference, on whatever thread that is dropped.
class ThreadTaskRunner : public SequencedTaskRunner {
 public:
  explicit ThreadTaskRunner(std::unique_ptr<Thread> running)
      : thread_(std::move(running)), loop_(thread_->task_runner()) {}

  bool PostDelayedTask(const tracked_objects::Location& from_here, const Closure& task,
                       TimeDelta delay) override {
    return loop_->PostDelayedTask(from_here, task, delay);
  }
  bool RunsTasksOnCurrentThread() const override { return loop_->RunsTasksOnCurrentThread(); }

  void Stop() override {
    if (RunsTasksOnCurrentThread()) {
      loop_->Stop();
      return;
    }
    // Of two callers at once, the second waits here and then finds nothing left to join.
    std::lock_guard hold(joining_);
    thread_->Stop();
  }

 private:
  ~ThreadTaskRunner() override {
    Stop();
    // No thread can wait for its own end.
    if (thread_->IsRunning()) {
      std::thread([thread = std::move(thread_)]() mutable { thread.reset(); }).detach();
    }
  }

  std::mutex joining_;
  std::unique_ptr<Thread> thread_;
  // Declared after thread_, from which it is set. It still answers once Thread::Stop has let go of
  // its own reference.
  const scoped_refptr<SequencedTaskRunner> loop_;
};

}  // namespace

scoped_refptr<SequencedTaskRunner> NewThreadTaskRunner(const std::string& thread_name) {
  auto thread = std::make_unique<Thread>(thread_name);
  if (!thread->Start()) return nullptr;
  return new ThreadTaskRunner(std::move(thread));
}

}  // namespace base
