// What waits for one thread: sent messages, posted ones, and windows to be painted.
#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "platform/base/files.h"
#include "platform/shared/include/messages.h"

namespace platform {

struct PostedMessage {
  MSG message;
  std::shared_ptr<const void> data = nullptr;  // that a parameter points to
};

struct SentMessage {
  enum State { kWaiting, kTaken, kDone };

  MSG message;
  State state = kWaiting;
  LRESULT result = 0;
};

struct MessageFilter {
  HWND window = nullptr;  // null for any
  UINT first = 0;         // both 0 for any
  UINT last = 0;

  bool Matches(const MSG& message) const;
};

// Used under the desktop's lock. Whoever adds to it tells the desktop's waiters.
class MessageQueue {
 public:
  static constexpr size_t kCapacity = 10'000;

  // False when the queue is full.
  bool Post(PostedMessage posted);
  // Gives the oldest match, or else a WM_PAINT, and keeps its data alive.
  bool Peek(const MessageFilter& filter, bool remove, MSG* message);
  void Discard(const MessageFilter& filter);
  // Of the message that was removed last.
  std::shared_ptr<const void> taken_data() const { return taken_data_; }

  void RequestPaint(HWND window);
  bool IsPaintRequested(HWND window) const;
  void CancelPaint(HWND window);

  void Send(std::shared_ptr<SentMessage> sent);
  // Null when none waits.
  std::shared_ptr<SentMessage> TakeSent();
  void Withdraw(const std::shared_ptr<SentMessage>& sent);

  // Drops all that waits for a window; its senders are done.
  void Forget(HWND window);

  size_t size() const { return sent_.size() + posted_.size() + to_paint_.size(); }
  // Readable while the size isn't 0. Made by the first call.
  int Descriptor();

 private:
  void UpdateDescriptor();

  std::deque<std::shared_ptr<SentMessage>> sent_;
  std::deque<PostedMessage> posted_;
  std::vector<HWND> to_paint_;
  std::shared_ptr<const void> taken_data_;
  std::shared_ptr<const void> peeked_data_;
  base::ScopedFD descriptor_;
  bool readable_ = false;
};

}  // namespace platform
