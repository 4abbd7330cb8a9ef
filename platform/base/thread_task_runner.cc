#include <mutex>
#include <system_error>
#include <thread>

#include "platform/base/message_loop.h"
#include "platform/base/thread.h"
#include "platform/base/waitable_event.h"

namespace base {
namespace {

// A thread that ends with the last reference to its runner, on whatever
// thread that is dropped.
class ThreadTaskRunner : public SequencedTaskRunner {
 public:
  bool Start(const std::string& name) try {
    WaitableEvent started(true, false);
    thread_ = std::thread([this, &name, &started] {
      SetCurrentThreadName(name);
      MessageLoop loop;
      loop_ = loop.task_runner();
      quit_ = [&loop] { loop.Quit(); };
      started.Signal();
      loop.Run();
    });
    started.Wait();
    return true;
  } catch (const std::system_error&) {
    return false;
  }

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
    std::lock_guard hold(joining_);
    if (!thread_.joinable()) return;
    loop_->PostTask(FROM_HERE, quit_);
    thread_.join();
  }

 private:
  ~ThreadTaskRunner() override {
    Stop();
    if (thread_.joinable()) thread_.detach();
  }

  std::mutex joining_;
  std::thread thread_;
  scoped_refptr<SequencedTaskRunner> loop_;
  Closure quit_;  // on the loop's own thread only
};

}  // namespace

scoped_refptr<SequencedTaskRunner> NewThreadTaskRunner(const std::string& thread_name) {
  scoped_refptr<ThreadTaskRunner> runner(new ThreadTaskRunner);
  if (!runner->Start(thread_name)) return nullptr;
  return runner;
}

}  // namespace base
