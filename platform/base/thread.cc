#include "platform/base/thread.h"

#include <pthread.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <system_error>

#include "platform/base/signal_stack.h"
#include "platform/base/task_queue.h"
#include "platform/base/waitable_event.h"

namespace base {
namespace {

// Not a string: a library with something to destroy at a thread's end stays
// loaded until then.
thread_local char current_name[128];

}  // namespace

Thread::Thread(std::string name) : name_(std::move(name)) {}

Thread::~Thread() { Stop(); }

bool Thread::StartWithOptions(const Options& options) {
  if (IsRunning()) return true;
  WaitableEvent started(true, false);
  try {
    thread_ = std::thread(&Thread::Main, this, options, &started);
  } catch (const std::system_error&) {
    return false;
  }
  started.Wait();
  return true;
}

void Thread::Stop() {
  if (!IsRunning()) return;
  queue_->Quit();
  thread_.join();
  loop_ = nullptr;
  queue_ = nullptr;
}

scoped_refptr<SequencedTaskRunner> Thread::task_runner() const { return queue_; }

void Thread::Run(MessageLoop* loop) { loop->Run(); }

void Thread::Main(const Options& options, WaitableEvent* started) {
  SetCurrentThreadName(name_);
  const SignalStack signal_stack;
  MessageLoop loop(options.message_loop_type);
  loop_ = &loop;
  queue_ = loop.queue_;
  Init();
  started->Signal();
  Run(&loop);
  CleanUp();
}

std::string CurrentThreadName() {
  if (*current_name) return current_name;
  // The host, or another library, may have named it. Until then it has the program's name.
  char name[16] = "";
  pthread_getname_np(pthread_self(), name, sizeof(name));
  const bool is_named = *name && std::strncmp(name, program_invocation_short_name, 15) != 0;
  return is_named ? name : std::to_string(syscall(SYS_gettid));
}

void SetCurrentThreadName(const std::string& name) {
  current_name[name.copy(current_name, sizeof(current_name) - 1)] = 0;
  pthread_setname_np(pthread_self(), name.substr(0, 15).c_str());
}

}  // namespace base
