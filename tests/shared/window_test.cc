// Windows off screen.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <thread>

#include "platform/shared/testing/test_window.h"

namespace test {
namespace {

constexpr uint32_t kRed = 0xFF0000, kBlue = 0x0000FF;

// The nine calls below yield eight pictures, because a change to a hidden window tells the watcher
// nothing.
TEST(Window, ShowsItsVisibleChildrenAndTellsOfEachChange) {
  TestWindow parent(4, 1), child(2, 1, parent.handle());
  std::vector<std::vector<uint32_t>> seen;
  parent.WatchPicture([&](const Picture& picture) { seen.push_back(picture.pixels); });

  // The top byte is dropped, so 0xFFFF0000 is seen as 0xFF0000. The child hasn't been filled yet
  // and covers columns 0 and 1 with zeros: {0, 0, kRed, kRed}.
  FillWindow(parent.handle(), 0xFF000000 | kRed);
  FillWindow(child.handle(), kBlue);
  // The size stays 2x1, so the child keeps its pixels. It now spans columns 3 and 4 of a parent
  // with columns 0 to 3, and only its first one shows.
  MoveWindow(child.handle(), 3, 0, 2, 1);
  ShowWindow(child.handle(), FALSE);
  FillWindow(child.handle(), 1);  // unseen
  ShowWindow(child.handle(), TRUE);
  // The width grows from 2 to 3, which wipes the child to zeros. It spans columns -1 to 1, so the
  // parent shows zeros at 0 and 1.
  MoveWindow(child.handle(), -1, 0, 3, 1);
  SetParent(child.handle(), nullptr);
  // A new size wipes the parent as well: two zeros, and no red.
  MoveWindow(parent.handle(), 0, 0, 2, 1);
  EXPECT_EQ(seen, (std::vector<std::vector<uint32_t>>{{0, 0, kRed, kRed},
                                                      {kBlue, kBlue, kRed, kRed},
                                                      {kRed, kRed, kRed, kBlue},
                                                      {kRed, kRed, kRed, kRed},
                                                      {kRed, kRed, kRed, 1},
                                                      {0, 0, kRed, kRed},
                                                      {kRed, kRed, kRed, kRed},
                                                      {0, 0}}));
}

TEST(Window, TellsItsPlaceAndPaintsWhatIsInvalid) {
  TestWindow parent, child(10, 10, parent.handle());
  MoveWindow(parent.handle(), 100, 200, 100, 100);
  // Nobody serves messages between these two moves, so they merge into one WM_WINDOWPOSCHANGED,
  // which carries the later size.
  MoveWindow(child.handle(), 1, 1, 1, 1);
  MoveWindow(child.handle(), 5, 6, 70, 80);
  ASSERT_TRUE(child.WaitFor(WM_PAINT));
  EXPECT_EQ(child.Messages(WM_WINDOWPOSCHANGED).size(), 1u);
  EXPECT_EQ(child.position().cx, 70);
  EXPECT_EQ(child.position().cy, 80);
  RECT rect;
  ASSERT_TRUE(GetWindowRect(child.handle(), &rect));
  // A child's place counts from its parent's corner: 100 + 5 and 200 + 6 give 105 and 206, and the
  // size of 70x80 leads on to 175 and 286.
  EXPECT_EQ(rect, (RECT{105, 206, 175, 286}));
  ASSERT_TRUE(GetClientRect(child.handle(), &rect));
  EXPECT_EQ(rect, (RECT{0, 0, 70, 80}));
  EXPECT_FALSE(GetUpdateRect(child.handle(), nullptr));

  // The update region is kept as one rectangle around all parts, cut to the window: {1, 2, 3, 4}
  // and {60, 70, 500, 500} become {1, 2, 70, 80} in a window of 70x80.
  for (RECT part : {RECT{1, 2, 3, 4}, RECT{60, 70, 500, 500}})
    InvalidateRect(child.handle(), &part);
  EXPECT_TRUE(GetUpdateRect(child.handle(), nullptr));
  int changes = 0;
  child.WatchPicture([&](const Picture&) { ++changes; });
  PAINTSTRUCT paint;
  ASSERT_TRUE(BeginPaint(child.handle(), &paint));
  EXPECT_EQ(paint.rcPaint, (RECT{1, 2, 70, 80}));
  // Between BeginPaint and EndPaint the watcher hears nothing, so two fills count as one change.
  FillWindow(child.handle(), kRed);
  FillWindow(child.handle(), kBlue);
  EndPaint(child.handle());
  EXPECT_EQ(changes, 1);
  MSG message;
  // Painting has made the region valid again, so no further WM_PAINT is due.
  EXPECT_FALSE(PeekMessageW(&message, child.handle(), 0, 0, PM_REMOVE));
}

TEST(Window, GetsThePointerUntilTheButtonComesUp) {
  TestWindow parent, child(10, 10, parent.handle());
  MoveWindow(child.handle(), 20, 30, 10, 10);
  // The press at (25, 36) hits the child at (20, 30), which sees it at (5, 6). From then on the
  // child holds the pointer: the release at (3, 4) lies outside it and still arrives there, as
  // (-17, -26).
  UsePointer(parent.handle(), 25, 36, TRUE);
  UsePointer(parent.handle(), 3, 4, FALSE);
  ASSERT_TRUE(child.WaitFor(WM_LBUTTONUP));
  const MSG down = child.Messages(WM_LBUTTONDOWN).at(0), up = child.Messages(WM_LBUTTONUP).at(0);
  EXPECT_EQ(std::pair(PointerX(down.lParam), PointerY(down.lParam)), std::pair(5, 6));
  EXPECT_EQ(std::pair(PointerX(up.lParam), PointerY(up.lParam)), std::pair(-17, -26));
  // The move to the place of the release comes before the release itself, so the button still
  // counts as down.
  EXPECT_EQ(child.Messages(WM_MOUSEMOVE).back().wParam, MK_LBUTTON);
  EXPECT_TRUE(parent.Messages(WM_MOUSEMOVE).empty());

  // A hidden child is passed over, and the same place now belongs to the parent.
  ShowWindow(child.handle(), FALSE);
  Click(parent.handle(), 25, 36);
  EXPECT_TRUE(parent.WaitFor(WM_LBUTTONUP));
}

TEST(Window, ItsProcedureCanBeReplacedAndCalled) {
  TestWindow window;
  window.set_handler([](const MSG&) { return 5; });
  // Static, since a lambda that captures nothing is needed to convert to a WNDPROC. It must be set
  // before the next message arrives, as the new procedure calls through it.
  static WNDPROC previous;
  previous = SetWindowProc(window.handle(), [](HWND window, UINT message, WPARAM w, LPARAM l) {
    return 2 * CallWindowProcW(previous, window, message, w, l);
  });
  EXPECT_EQ(SendMessageW(window.handle(), 0x2000, 0, 0), 10);
  SetWindowProc(window.handle(), previous);
  EXPECT_EQ(SendMessageW(window.handle(), 0x2000, 0, 0), 5);
}

TEST(Window, IsGoneAtOnceWhoeverDestroysIt) {
  for (bool own_thread : {true, false}) {
    SCOPED_TRACE(own_thread);
    TestWindow parent, child(1, 1, parent.handle());
    // This message is still in the queue when its window dies, and must vanish with it.
    PostMessageW(child.handle(), 0x2000, 0, 0);
    if (own_thread) {
      SendMessageW(parent.handle(), WM_CLOSE, 0, 0);
    } else {
      std::thread([&] { EXPECT_TRUE(DestroyWindow(parent.handle())); }).join();
    }
    MSG message;
    EXPECT_FALSE(PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE));
    for (const TestWindow* window : {&parent, &child}) {
      // The procedure hears of the end only when its own thread destroys the window. Another
      // thread's DestroyWindow takes parent and child away without a call to it.
      EXPECT_EQ(window->Messages(WM_NCDESTROY).size(), own_thread ? 1u : 0u);
      const HWND dead = window->handle();
      RECT rect;
      // The chain stops at the first call that succeeds, so it is false only if every one of them
      // refuses the dead handle.
      EXPECT_FALSE(IsWindow(dead) || DestroyWindow(dead) || ShowWindow(dead, TRUE) ||
                   MoveWindow(dead, 0, 0, 1, 1) || GetWindowRect(dead, &rect) ||
                   PostMessageW(dead, 1, 0, 0) || InvalidateRect(dead, nullptr) ||
                   FillWindow(dead, 0) || SetWindowProc(dead, nullptr) ||
                   CreateWindowW(nullptr, dead, 0, 0, 1, 1, nullptr));
      // Handles aren't dealt out again at once, or a stale one would reach a stranger's window.
      EXPECT_NE(TestWindow().handle(), dead);
    }
  }
}

TEST(Window, RefusesWhatCannotBe) {
  TestWindow parent, child(0, 0, parent.handle());
  EXPECT_TRUE(FillWindow(child.handle(), kRed));
  // The child already lies in the parent, so this would close a circle.
  EXPECT_FALSE(SetParent(parent.handle(), child.handle()));
  EXPECT_FALSE(MoveWindow(child.handle(), 0, 0, -1, 1));
  EXPECT_FALSE(MoveWindow(child.handle(), 0, 0, INT32_MAX, INT32_MAX));
  // The address of a C++ object is no window handle, and is refused as a parent.
  EXPECT_FALSE(CreateWindowW(nullptr, &parent, 0, 0, 1, 1, nullptr));
  EXPECT_FALSE(CanHoldNativeWindow(parent.handle()));
  EXPECT_FALSE(CanHoldNativeWindow(nullptr));
}

TEST(Window, NeedsADisplayOnlyWhenTheSettingInsists) {
  unsetenv("DISPLAY");
  setenv("ZENMO_SCREEN", "x11", 1);
  EXPECT_FALSE(TestWindow().handle());
  setenv("ZENMO_SCREEN", "", 1);
  EXPECT_TRUE(TestWindow().handle());
  // Tests that run after this one count on windows off screen.
  setenv("ZENMO_SCREEN", "null", 1);
}

}  // namespace
}  // namespace test
