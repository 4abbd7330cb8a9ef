// A named thread that runs a message loop.
#pragma once

#include <memory>
#include <string>
#include <thread>

#include "platform/base/message_loop.h"

namespace base {

class WaitableEvent;

class Thread {
 public:
  struct Options {
    MessageLoop::Type message_loop_type = MessageLoop::TYPE_DEFAULT;
  };

  explicit Thread(std::string name);
  Thread(const Thread&) = delete;
  Thread& operator=(const Thread&) = delete;
  // Stops. A class that overrides Init, Run or CleanUp stops in its own
  // destructor, while its part of the object still stands.
  virtual ~Thread();

  // Returns once Init has run there; false when the thread can't be made.
  // Start, Stop and the accessors belong to the owner, who uses one thread at
  // a time. A stopped thread can start again.
  bool Start() { return StartWithOptions(Options()); }
  bool StartWithOptions(const Options& options);

  // Runs all that was posted before, drops what is delayed and not due, and
  // joins. Not from the thread itself.
  void Stop();

  bool IsRunning() const { return thread_.joinable(); }

  // Null unless the thread runs. The loop itself is gone once it has quit; its
  // runner can be kept.
  MessageLoop* message_loop() const { return loop_; }
  scoped_refptr<SequencedTaskRunner> task_runner() const;

 protected:
  // On the new thread: before, around and after the loop.
  virtual void Init() {}
  virtual void Run(MessageLoop* loop);
  virtual void CleanUp() {}

 private:
  void Main(const Options& options, WaitableEvent* started);

  const std::string name_;
  std::thread thread_;
  MessageLoop* loop_ = nullptr;
  scoped_refptr<TaskQueue> queue_;  // of that loop
};

// The name of the calling thread (in full, if this library has named it), or its
// number when it has none.
std::string CurrentThreadName();
// Names the calling thread; the system keeps the first 15 bytes.
void SetCurrentThreadName(const std::string& name);

}  // namespace base
