/*
 * Carries messages between threads and into window procedures. A post goes into the queue of the
 * window's thread and returns; a send runs the procedure at once in its own thread, or else waits
 * until the other thread has answered. Threads answer sends whenever they peek, get or wait in a
 * send of their own. All of it runs under the desktop's lock, which CallProcedure gives up around
 * the procedure, and `changed` wakes those who wait.
 */
#include "platform/shared/include/messages.h"

#include "platform/base/native_library.h"
#include "platform/shared/windows/desktop.h"

using namespace platform;

namespace {

using Hold = std::unique_lock<std::mutex>;

// Gives up the desktop's lock while a procedure runs, which may throw.
class Unlocked {
 public:
  explicit Unlocked(Hold& hold) : hold_(hold) { hold_.unlock(); }
  // Locks again also when the procedure throws, so callers find the lock held as they left it.
  ~Unlocked() { hold_.lock(); }

 private:
  Hold& hold_;
};

Window* FindOwnWindow(HWND handle) {
  Window* window = Desktop::Get().Find(handle);
  return window && window->queue.get() == ThreadQueueIfAny() ? window : nullptr;
}

LRESULT CallProcedure(const MSG& message, Hold& hold) {
  const Window* window = FindOwnWindow(message.hwnd);
  if (!window) return 0;
  // Copied while the lock is held, since the window may be gone as soon as it is released.
  const WNDPROC procedure = window->procedure;
  Unlocked unlocked(hold);
  return procedure(message.hwnd, message.message, message.wParam, message.lParam);
}

void AnswerSends(Hold& hold) {
  // Its sender goes on, also when the procedure throws.
  struct Taken {
    std::shared_ptr<SentMessage> sent;
    ~Taken() {
      sent->state = SentMessage::kDone;
      Desktop::Get().changed.notify_all();
    }
  };
  MessageQueue* queue = ThreadQueueIfAny();
  while (auto sent = queue ? queue->TakeSent() : nullptr) {
    // Its destructor runs after the result is stored and the lock is held again, so the sender
    // can't see kDone without the result.
    const Taken taken{sent};
    sent->result = CallProcedure(sent->message, hold);
  }
}

bool Post(PostedMessage posted) {
  std::lock_guard hold(Desktop::Get().mutex);
  return Desktop::Get().Post(std::move(posted));
}

}  // namespace

ZENMO_EXPORT BOOL PostMessageW(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  return Post({{window, message, wparam, lparam}});
}

ZENMO_EXPORT BOOL PostMessageWithData(HWND window, UINT message, const void* data, size_t size,
                                      LPARAM lparam) {
  const auto* bytes = static_cast<const BYTE*>(data);
  const auto copy = std::make_shared<std::vector<BYTE>>(bytes, bytes + size);
  // The queue shares the copy, so the pointer in `wparam` outlives the caller's buffer.
  return Post({{window, message, reinterpret_cast<WPARAM>(copy->data()), lparam}, copy});
}

ZENMO_EXPORT LRESULT SendMessageW(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  return SendCancellableMessage(window, message, wparam, lparam, nullptr);
}

ZENMO_EXPORT LRESULT SendCancellableMessage(HWND handle, UINT message, WPARAM wparam, LPARAM lparam,
                                            const SendCancellation* cancellation) {
  Desktop& desktop = Desktop::Get();
  Hold hold(desktop.mutex);
  const auto cancelled = [&] { return cancellation && cancellation->cancelled; };
  const Window* window = desktop.Find(handle);
  if (!window || cancelled()) return 0;
  if (FindOwnWindow(handle)) return CallProcedure({handle, message, wparam, lparam}, hold);

  // Kept by the sender, because the window may be destroyed while it waits.
  const std::shared_ptr<MessageQueue> queue = window->queue;
  const auto sent = std::make_shared<SentMessage>(MSG{handle, message, wparam, lparam});
  queue->Send(sent);
  desktop.changed.notify_all();
  while (true) {
    // Two threads that send to each other would both wait for ever without this.
    AnswerSends(hold);
    // A message already taken is running in the other thread, so even a cancelled sender waits for
    // its end. One that is withdrawn returns 0.
    if (sent->state == SentMessage::kWaiting && cancelled()) queue->Withdraw(sent);
    if (sent->state == SentMessage::kDone) return sent->result;
    desktop.changed.wait(hold);
  }
}

ZENMO_EXPORT void CancelSends(SendCancellation* cancellation) {
  std::lock_guard hold(Desktop::Get().mutex);
  cancellation->cancelled = true;
  Desktop::Get().changed.notify_all();
}

ZENMO_EXPORT BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove) {
  if (!message) return FALSE;
  Hold hold(Desktop::Get().mutex);
  AnswerSends(hold);
  return ThreadQueue()->Peek({window, first, last}, remove & PM_REMOVE, message);
}

ZENMO_EXPORT BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last) {
  if (!message) return FALSE;
  Hold hold(Desktop::Get().mutex);
  while (true) {
    AnswerSends(hold);
    // Checked in each round, as a procedure that ran above may have destroyed the window.
    if (window && !FindOwnWindow(window)) return FALSE;
    if (ThreadQueue()->Peek({window, first, last}, true, message)) return TRUE;
    Desktop::Get().changed.wait(hold);
  }
}

ZENMO_EXPORT LRESULT DispatchMessageW(const MSG* message) {
  if (!message) return 0;
  Hold hold(Desktop::Get().mutex);
  // The procedure may take further messages while it reads this one's data.
  const std::shared_ptr<const void> data = ThreadQueue()->taken_data();
  return CallProcedure(*message, hold);
}

ZENMO_EXPORT void DiscardMessages(HWND handle, UINT first, UINT last) {
  std::lock_guard hold(Desktop::Get().mutex);
  if (Window* window = FindOwnWindow(handle)) window->queue->Discard({handle, first, last});
}

ZENMO_EXPORT int GetQueueDescriptor() {
  std::lock_guard hold(Desktop::Get().mutex);
  return ThreadQueue()->Descriptor();
}

// Unlike GetQueueDescriptor, this doesn't make a queue for a thread that has none.
ZENMO_EXPORT int FindQueueDescriptor() { return ThreadQueueIfAny() ? GetQueueDescriptor() : -1; }

ZENMO_EXPORT void DispatchWaitingMessages() {
  Hold hold(Desktop::Get().mutex);
  // The count is fixed beforehand, so procedures that post again can't keep the loop going. If 3
  // posts wait and each leads to another, 3 are dispatched and 3 stay for the next call.
  size_t left = ThreadQueue()->size();
  hold.unlock();
  MSG message;
  while (left-- > 0 && PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) DispatchMessageW(&message);
}
