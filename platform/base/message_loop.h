// Runs tasks on one thread in the order of their posting.
#pragma once

#include <map>
#include <memory>

#include "platform/base/task_runner.h"

namespace base {

class TaskQueue;

class MessageLoop {
 public:
  // A UI loop also dispatches the messages of the windows that its thread has made.
  enum Type { TYPE_DEFAULT, TYPE_UI, TYPE_IO };

  enum WatchMode { WATCH_READ = 1, WATCH_WRITE = 2 };

  // Made and destroyed on the thread that runs it, which has no other one.
  explicit MessageLoop(Type type = TYPE_DEFAULT);
  MessageLoop(const MessageLoop&) = delete;
  MessageLoop& operator=(const MessageLoop&) = delete;
  // Tasks that haven't run are dropped.
  ~MessageLoop();

  // The loop of the calling thread, or null.
  static MessageLoop* current();

  // From any thread. An undelayed task overtakes delayed ones; a delayed one
  // is never early. False when the loop has ended: the task is destroyed.
  bool PostTask(const tracked_objects::Location& from_here, const Closure& task);
  bool PostDelayedTask(const tracked_objects::Location& from_here, const Closure& task,
                       TimeDelta delay);
  // For those who post and may outlive the loop.
  scoped_refptr<SequencedTaskRunner> task_runner() const;

  // Until Quit. What was posted before Quit still runs; delayed tasks that are
  // not due stay for the next Run, or are dropped with the loop.
  void Run();
  // From any thread; a second one is harmless.
  void Quit();

  // I/O loops only, on the loop's thread: `ready` is called there each time
  // the descriptor can be read or written (modes may be combined; it gets those
  // that apply, and both after an error or hang-up). A second call for the same
  // descriptor replaces the first. StopWatching is legal inside `ready`, and
  // comes before the descriptor is closed.
  void WatchFileDescriptor(int descriptor, int modes, Callback<void(int ready_modes)> ready);
  void StopWatching(int descriptor);

 private:
  struct Watch {
    int modes;
    std::shared_ptr<Callback<void(int)>> ready;
  };

  friend class Thread;

  void WatchWindowMessages();
  // Sleeps until there is something to do, and serves the descriptors.
  void Wait();

  const Type type_;
  const scoped_refptr<TaskQueue> queue_;
  std::map<int, Watch> watches_;
};

using MessageLoopForUI = MessageLoop;
using MessageLoopForIO = MessageLoop;

}  // namespace base
