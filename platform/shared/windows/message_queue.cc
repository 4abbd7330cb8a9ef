/*
 * Holds the work of one thread in three lists and hands it out by filter. Sent messages leave
 * through TakeSent; Peek searches the posted ones and makes up a WM_PAINT only when none of them
 * matches. Every change to a list is followed by UpdateDescriptor, so an event loop can poll one
 * descriptor. Nothing here locks or wakes a waiter: the callers do both.
 */
#include "platform/shared/windows/message_queue.h"

#include <sys/eventfd.h>

#include <algorithm>

namespace platform {

bool MessageFilter::Matches(const MSG& message) const {
  if (window && message.hwnd != window) return false;
  return (first == 0 && last == 0) || (message.message >= first && message.message <= last);
}

// Only the last entry is replaced, so a move never jumps over a click posted after it. The
// replacement also works in a full queue, as the old move leaves before the size is checked.
bool MessageQueue::Post(PostedMessage posted) {
  const MSG& message = posted.message;
  // A pointer that moves would soon fill the queue of a busy thread.
  if (message.message == WM_MOUSEMOVE && !posted_.empty() &&
      MessageFilter{message.hwnd, WM_MOUSEMOVE, WM_MOUSEMOVE}.Matches(posted_.back().message)) {
    posted_.pop_back();
  }
  if (posted_.size() >= kCapacity) return false;
  posted_.push_back(std::move(posted));
  UpdateDescriptor();
  return true;
}

bool MessageQueue::Peek(const MessageFilter& filter, bool remove, MSG* message) {
  // Two slots, so that a mere look doesn't free the data of the message being dispatched.
  std::shared_ptr<const void>& kept_data = remove ? taken_data_ : peeked_data_;
  const auto posted = std::ranges::find_if(
      posted_, [&](const PostedMessage& posted) { return filter.Matches(posted.message); });
  if (posted != posted_.end()) {
    *message = posted->message;
    kept_data = posted->data;
    if (remove) posted_.erase(posted);
    UpdateDescriptor();
    return true;
  }
  for (HWND window : to_paint_) {
    const MSG paint{window, WM_PAINT, 0, 0};
    if (!filter.Matches(paint)) continue;
    *message = paint;
    kept_data = nullptr;
    if (remove) CancelPaint(window);
    return true;
  }
  return false;
}

void MessageQueue::Discard(const MessageFilter& filter) {
  std::erase_if(posted_,
                [&](const PostedMessage& posted) { return filter.Matches(posted.message); });
  UpdateDescriptor();
}

void MessageQueue::RequestPaint(HWND window) {
  if (!IsPaintRequested(window)) to_paint_.push_back(window);
  UpdateDescriptor();
}

bool MessageQueue::IsPaintRequested(HWND window) const {
  return std::ranges::count(to_paint_, window) > 0;
}

void MessageQueue::CancelPaint(HWND window) {
  std::erase(to_paint_, window);
  UpdateDescriptor();
}

void MessageQueue::Send(std::shared_ptr<SentMessage> sent) {
  sent_.push_back(std::move(sent));
  UpdateDescriptor();
}

std::shared_ptr<SentMessage> MessageQueue::TakeSent() {
  if (sent_.empty()) return nullptr;
  std::shared_ptr<SentMessage> sent = std::move(sent_.front());
  sent_.pop_front();
  // From here on the sender can't withdraw it and has to wait for the answer.
  sent->state = SentMessage::kTaken;
  UpdateDescriptor();
  return sent;
}

void MessageQueue::Withdraw(const std::shared_ptr<SentMessage>& sent) {
  sent->state = SentMessage::kDone;
  std::erase(sent_, sent);
  UpdateDescriptor();
}

void MessageQueue::Forget(HWND window) {
  // Goes through a copy, because Withdraw erases from `sent_`.
  for (const auto& sent : std::deque(sent_)) {
    if (sent->message.hwnd == window) Withdraw(sent);
  }
  Discard({window});
  CancelPaint(window);
}

int MessageQueue::Descriptor() {
  if (!descriptor_.is_valid()) descriptor_.reset(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
  UpdateDescriptor();
  return descriptor_.get();
}

void MessageQueue::UpdateDescriptor() {
  // Acts only when the queue turns empty or stops being so: from 0 to 1 it writes, from 1 to 2 it
  // does nothing, and back at 0 the read clears the counter.
  if (!descriptor_.is_valid() || readable_ == (size() > 0)) return;
  readable_ = !readable_;
  eventfd_t count;
  readable_ ? eventfd_write(descriptor_.get(), 1) : eventfd_read(descriptor_.get(), &count);
}

}  // namespace platform
