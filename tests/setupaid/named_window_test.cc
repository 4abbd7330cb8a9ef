#include "platform/shared/include/named_window.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <future>

#include "platform/shared/testing/test_window.h"
#include "setupaid/testing/surroundings.h"

namespace test {
namespace {

constexpr WindowKind kTopLevel = WindowKind::kTopLevel;
constexpr WindowKind kMessageOnly = WindowKind::kMessageOnly;

ScopedRemoteWindow Find(WindowKind kind, const wchar_t* class_name, const wchar_t* title) {
  return ScopedRemoteWindow(FindRemoteWindow(kind, class_name, title));
}

std::future<LRESULT> SendLater(RemoteWindow* window) {
  return std::async(std::launch::async, [window] {
    const COPYDATASTRUCT data{40, 2, "ab"};
    return SendCopyData(window, &data);
  });
}

LRESULT AddTagAndSize(HWND, UINT message, WPARAM, LPARAM lparam) {
  const auto* data = reinterpret_cast<const COPYDATASTRUCT*>(lparam);
  return message == WM_COPYDATA ? data->dwData + data->cbData : 0;
}

TEST(NamedWindow, IsFoundByKindClassAndTitleWhileItLives) {
  const HWND window = CreateNamedWindow(L"ab", L"c", 0, 0, 1, 1, nullptr);
  EXPECT_EQ(GetRemoteProcessId(Find(kTopLevel, L"AB", L"C").get()), DWORD(getpid()));
  EXPECT_FALSE(Find(kMessageOnly, L"ab", L"c"));
  EXPECT_FALSE(Find(kTopLevel, L"a", L"bc"));
  DestroyWindow(window);
  EXPECT_FALSE(Find(kTopLevel, L"ab", L"c"));
}

TEST(NamedWindow, GetsPostsWhileASendWaitsButNoForeignPointers) {
  const HWND window = CreateMessageOnlyWindow(L"a", L"b", &AddTagAndSize);
  const ScopedRemoteWindow sender = Find(kMessageOnly, L"a", L"b");
  const ScopedRemoteWindow poster = Find(kMessageOnly, L"a", L"b");
  std::future<LRESULT> answer = SendLater(sender.get());
  EXPECT_TRUE(PostRemoteMessage(poster.get(), WM_COPYDATA, 0, 1));
  EXPECT_TRUE(PostRemoteMessage(poster.get(), 0x8002, 5, -6));
  MSG got;
  ASSERT_TRUE(GetMessageW(&got, window, 0, 0));
  EXPECT_EQ(std::tuple(got.message, got.wParam, got.lParam), std::tuple(0x8002u, 5u, -6));
  EXPECT_TRUE(ServeMessagesUntil(
      [&] { return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
  EXPECT_EQ(answer.get(), 42);

  answer = SendLater(sender.get());
  DestroyWindow(window);
  EXPECT_EQ(answer.get(), 0);
  EXPECT_FALSE(PostRemoteMessage(poster.get(), 0x8002, 0, 0));
}

TEST(NamedWindow, OfAHangingProcessIsFoundAndTakesPosts) {
  StandIn player("player", {"player", "title"});
  player.Stop();
  EXPECT_EQ(GetRemoteProcessId(Find(kTopLevel, L"zenmo_ui", L"title").get()), DWORD(player.id()));
  EXPECT_TRUE(
      PostRemoteMessage(Find(kMessageOnly, L"TaskListener", L"ZENMO Kelo").get(), 0x8002, 1, 0));
  kill(player.id(), SIGCONT);
  EXPECT_EQ(player.WaitForExitCode(), 0);
}

TEST(NamedWindow, EndsWithItsProcess) {
  StandIn player("player", {"player", "title"});
  player.Stop();
  const ScopedRemoteWindow window = Find(kTopLevel, L"zenmo_ui", L"title");
  ASSERT_TRUE(window);
  std::future<LRESULT> answer = SendLater(window.get());
  kill(player.id(), SIGKILL);
  EXPECT_EQ(answer.get(), 0);
  player.WaitForExitCode();
  EXPECT_FALSE(Find(kTopLevel, L"zenmo_ui", L"title"));
}

}  // namespace
}  // namespace test
