// The threads' queues of platform.so.
#include <gtest/gtest.h>
#include <poll.h>

#include <future>
#include <thread>

#include "platform/base/thread.h"
#include "platform/shared/testing/test_window.h"

namespace test {
namespace {

constexpr UINT kOwn = 0x2000;

bool SomethingWaits(int milliseconds = 0) {
  pollfd queue{GetQueueDescriptor(), POLLIN, 0};
  return poll(&queue, 1, milliseconds) > 0;
}

std::vector<UINT> Take(HWND window, UINT first = 0, UINT last = 0) {
  std::vector<UINT> numbers;
  for (MSG m; PeekMessageW(&m, window, first, last, PM_REMOVE);) numbers.push_back(m.message);
  return numbers;
}

class Messages : public testing::Test {
 protected:
  Messages() { DispatchWaitingMessages(); }

  // Returns when the send waits in this thread's queue.
  std::future<LRESULT> SendFromAnotherThread(const SendCancellation* cancellation = nullptr) {
    auto answer = std::async(std::launch::async, [=, this] {
      return SendCancellableMessage(window_.handle(), kOwn, 20, 22, cancellation);
    });
    EXPECT_TRUE(SomethingWaits(30'000));
    return answer;
  }

  TestWindow window_;
};

TEST_F(Messages, ComeInOrderByWindowAndRangeAndPaintComesLast) {
  const HWND other = CreateWindowW(nullptr, nullptr, 0, 0, 1, 1, nullptr);
  EXPECT_FALSE(SomethingWaits());
  InvalidateRect(window_.handle(), nullptr);
  InvalidateRect(window_.handle(), nullptr);
  for (UINT i = 0; i < 5; ++i) PostMessageW(window_.handle(), kOwn + i, 0, 0);
  PostMessageW(other, kOwn + 1, 0, 0);

  MSG message;
  ASSERT_TRUE(PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE));
  EXPECT_EQ(message.message, kOwn);
  EXPECT_EQ(Take(window_.handle(), kOwn + 1, kOwn + 2), (std::vector{kOwn + 1, kOwn + 2}));
  DiscardMessages(window_.handle(), kOwn + 3, kOwn + 3);
  DiscardMessages(nullptr, 0, 0);
  EXPECT_TRUE(SomethingWaits());
  EXPECT_EQ(Take(nullptr), (std::vector{kOwn, kOwn + 4, kOwn + 1, WM_PAINT}));
  EXPECT_FALSE(SomethingWaits());
  DestroyWindow(other);
}

TEST_F(Messages, FillAQueueAtTenThousand) {
  for (int i = 0; i < 10'000; ++i) ASSERT_TRUE(PostMessageW(window_.handle(), kOwn, i, 0));
  EXPECT_FALSE(PostMessageW(window_.handle(), kOwn, 0, 0));
  MSG message;
  ASSERT_TRUE(GetMessageW(&message, nullptr, 0, 0));
  EXPECT_TRUE(PostMessageW(window_.handle(), kOwn, 0, 0));
}

TEST_F(Messages, OwnTheirDataAlsoWhileTheProcedureTakesOthers) {
  for (std::string text : {"first text", "other text", "never read"}) {
    PostMessageWithData(window_.handle(), kOwn, text.c_str(), text.size() + 1, 0);
  }
  std::string read;
  window_.set_handler([&](const MSG& message) {
    MSG next;
    GetMessageW(&next, nullptr, 0, 0);
    read = std::string(reinterpret_cast<char*>(message.wParam)) + ", " +
           reinterpret_cast<char*>(next.wParam);
    return 0;
  });
  MSG message;
  GetMessageW(&message, nullptr, 0, 0);
  DispatchMessageW(&message);
  EXPECT_EQ(read, "first text, other text");
}

TEST_F(Messages, ASendWaitsUntilTheOwnerAsks) {
  window_.set_handler([](const MSG& message) { return message.wParam + message.lParam; });
  std::future<LRESULT> answer = SendFromAnotherThread();
  EXPECT_TRUE(window_.Messages(kOwn).empty());
  EXPECT_TRUE(Take(nullptr, kOwn + 1, kOwn + 1).empty());
  EXPECT_EQ(answer.get(), 42);
  EXPECT_EQ(SendMessageW(window_.handle(), kOwn, 1, 2), 3);
}

TEST_F(Messages, ASendEndsWhenItIsCancelledOrItsWindowGoes) {
  window_.set_handler([](const MSG&) { return 1; });
  SendCancellation cancellation;
  std::future<LRESULT> answer = SendFromAnotherThread(&cancellation);
  CancelSends(&cancellation);
  EXPECT_EQ(answer.get(), 0);
  EXPECT_FALSE(SomethingWaits());
  EXPECT_EQ(SendCancellableMessage(window_.handle(), kOwn, 0, 0, &cancellation), 0);

  answer = SendFromAnotherThread();
  DestroyWindow(window_.handle());
  EXPECT_EQ(answer.get(), 0);
  EXPECT_TRUE(window_.Messages(kOwn).empty());
}

TEST_F(Messages, AUiLoopServesItsWindowsAndTwoThreadsMaySendToEachOther) {
  base::Thread thread("ui");
  ASSERT_TRUE(thread.StartWithOptions({base::MessageLoop::TYPE_UI}));
  std::promise<HWND> made;
  thread.task_runner()->PostTask(FROM_HERE, [&] {
    made.set_value(CreateWindowW(nullptr, nullptr, 0, 0, 1, 1, [](HWND, UINT, WPARAM back, LPARAM) {
      return SendMessageW(reinterpret_cast<HWND>(back), kOwn, 7, 0) + 1;
    }));
  });
  const HWND theirs = made.get_future().get();
  const auto ours = reinterpret_cast<WPARAM>(window_.handle());
  window_.set_handler([](const MSG&) { return 10; });
  PostMessageW(theirs, kOwn, ours, 0);
  EXPECT_TRUE(window_.WaitFor(kOwn, 7));
  EXPECT_EQ(SendMessageW(theirs, kOwn, ours, 0), 11);

  thread.Stop();
  EXPECT_FALSE(IsWindow(theirs));
}

TEST_F(Messages, AWaitForOneWindowEndsWithIt) {
  std::jthread destroyer([this] { DestroyWindow(window_.handle()); });
  MSG message;
  EXPECT_FALSE(GetMessageW(&message, window_.handle(), 0, 0));
}

}  // namespace
}  // namespace test
