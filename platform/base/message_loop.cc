#include "platform/base/message_loop.h"

#include <poll.h>

#include <vector>

#include "platform/base/task_queue.h"

// Of platform.so, and null in a program or library that doesn't link it: that one has
// no windows.
extern "C" {
__attribute__((weak, visibility("default"))) int FindQueueDescriptor();
__attribute__((weak, visibility("default"))) void DispatchWaitingMessages();
}

namespace base {
namespace {

thread_local MessageLoop* current_loop = nullptr;

}  // namespace

MessageLoop::MessageLoop(Type type) : type_(type), queue_(new TaskQueue) { current_loop = this; }

MessageLoop::~MessageLoop() {
  queue_->Close();
  queue_->ForgetThread();
  current_loop = nullptr;
}

MessageLoop* MessageLoop::current() { return current_loop; }

bool MessageLoop::PostTask(const tracked_objects::Location& from_here, const Closure& task) {
  return queue_->PostTask(from_here, task);
}

bool MessageLoop::PostDelayedTask(const tracked_objects::Location& from_here, const Closure& task,
                                  TimeDelta delay) {
  return queue_->PostDelayedTask(from_here, task, delay);
}

scoped_refptr<SequencedTaskRunner> MessageLoop::task_runner() const { return queue_; }

void MessageLoop::Run() {
  while (!queue_->RunDueTasks()) Wait();
}

void MessageLoop::Quit() { queue_->Quit(); }

void MessageLoop::WatchFileDescriptor(int descriptor, int modes, Callback<void(int)> ready) {
  watches_[descriptor] = {modes, std::make_shared<Callback<void(int)>>(std::move(ready))};
}

void MessageLoop::StopWatching(int descriptor) { watches_.erase(descriptor); }

void MessageLoop::WatchWindowMessages() {
  const int queue = FindQueueDescriptor ? FindQueueDescriptor() : -1;
  if (queue < 0 || watches_.contains(queue)) return;
  WatchFileDescriptor(queue, WATCH_READ, [](int) { DispatchWaitingMessages(); });
}

void MessageLoop::Wait() {
  // Any task may have made the thread's first window.
  if (type_ == TYPE_UI) WatchWindowMessages();
  std::vector<pollfd> descriptors;
  for (const auto& [descriptor, watch] : watches_) {
    short events =
        (watch.modes & WATCH_READ ? POLLIN : 0) | (watch.modes & WATCH_WRITE ? POLLOUT : 0);
    descriptors.push_back({descriptor, events, 0});
  }
  queue_->Wait(&descriptors);
  for (const pollfd& descriptor : descriptors) {
    if (descriptor.revents == 0) continue;
    // An earlier callback of this round may have ended this watch.
    auto found = watches_.find(descriptor.fd);
    if (found == watches_.end()) continue;
    int modes = 0;
    if (descriptor.revents & (POLLIN | POLLHUP | POLLERR | POLLNVAL)) modes |= WATCH_READ;
    if (descriptor.revents & (POLLOUT | POLLHUP | POLLERR | POLLNVAL)) modes |= WATCH_WRITE;
    modes &= found->second.modes;
    std::shared_ptr<Callback<void(int)>> ready = found->second.ready;
    if (modes != 0) (*ready)(modes);
  }
}

}  // namespace base
