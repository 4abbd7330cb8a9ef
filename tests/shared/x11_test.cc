// Windows on a real server.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <algorithm>
#include <thread>

#include "platform/shared/testing/x_server.h"
#include "platform/shared/x11/xcb.h"

namespace test {
namespace {

using platform::Owned;
using platform::ToHandle;
using platform::ToX11Id;

constexpr uint32_t kOrange = 0xFF8020, kBlue = 0x1030F0;

// Another program on the same server, with a window of its own.
class OtherClient {
 public:
  OtherClient() {
    const xcb_screen_t* screen = xcb_setup_roots_iterator(xcb_get_setup(connection_)).data;
    // The zeros for depth, class and visual mean that they are copied from the root window.
    xcb_create_window(connection_, 0, window_, screen->root, 0, 0, 200, 200, 0, 0, 0,
                      XCB_CW_BACK_PIXEL, &kBlue);
    // Waiting for the answer makes sure that the server has the window before any other connection
    // asks about it, since requests of different connections have no order among them.
    Owned(xcb_request_check(connection_, xcb_map_window_checked(connection_, window_)));
  }
  // The server destroys a client's windows when its connection closes, and with them all that lies
  // inside.
  ~OtherClient() { xcb_disconnect(connection_); }

  HWND window() const { return ToHandle(window_); }

  // For servers without shared memory, of which ffmpeg takes no screenshot.
  Picture Look(HWND window, int width, int height) {
    // The plane mask leaves out the top byte, so that pixels compare equal to plain 0xRRGGBB
    // values.
    const auto request = xcb_get_image(connection_, XCB_IMAGE_FORMAT_Z_PIXMAP, ToX11Id(window), 0,
                                       0, width, height, 0xFFFFFF);
    const auto image = Owned(xcb_get_image_reply(connection_, request, nullptr));
    // The server answers with an error, and so without an image, if the window is gone or the area
    // leaves it. An empty picture then equals no real one.
    if (!image) return {};
    const auto* pixels = reinterpret_cast<uint32_t*>(xcb_get_image_data(image.get()));
    return {width, height, {pixels, pixels + width * height}};
  }

  // As a window manager does.
  void AskToClose(HWND window) {
    xcb_client_message_event_t event{XCB_CLIENT_MESSAGE,   32, 0, ToX11Id(window),
                                     Atom("WM_PROTOCOLS"), {}};
    // By convention the message's type is WM_PROTOCOLS and its first value names the request.
    event.data.data32[0] = Atom("WM_DELETE_WINDOW");
    // With an empty event mask the event goes to the client that created the window. It waits in
    // the buffer until the flush.
    xcb_send_event(connection_, false, event.window, 0, reinterpret_cast<char*>(&event));
    xcb_flush(connection_);
  }

 private:
  xcb_atom_t Atom(const std::string& name) {
    const auto request = xcb_intern_atom(connection_, false, name.size(), name.data());
    return Owned(xcb_intern_atom_reply(connection_, request, nullptr))->atom;
  }

  // The order of these two members matters: they are initialised as declared, and the id is drawn
  // from the connection.
  xcb_connection_t* const connection_ = xcb_connect(nullptr, nullptr);
  const xcb_window_t window_ = xcb_generate_id(connection_);
};

TEST(X11, AFilledWindowHasItsColourInAScreenshot) {
  XServer server;
  TestWindow window(320, 200);
  FillWindow(window.handle(), kOrange);
  EXPECT_EQ(std::ranges::count(server.Screenshot(window.handle()).pixels, kOrange), 320 * 200);
}

TEST(X11, ShowsPixelsThroughSharedMemoryAndThroughTheSocket) {
  HWND earlier = nullptr;
  // The second server has no shared memory and takes requests of at most 1 MB. The picture has
  // 1920 * 1080 * 4 = 8,294,400 bytes, so it can't go through the socket in one piece.
  for (const char* options : {"", "-extension MIT-SHM -maxbigreqsize 1"}) {
    SCOPED_TRACE(options);
    XServer server(options);
    OtherClient observer;
    TestWindow window(1920, 1080), child(50, 50);
    // Each server may deal out the same ids, yet a handle from the first run must not come back in
    // the second. In the first round this checks that the handle isn't null.
    EXPECT_NE(std::exchange(earlier, window.handle()), window.handle());
    SetParent(child.handle(), window.handle());
    DrawOnWindow(window.handle(), [](const Surface& surface) {
      // Each pixel holds its own index, at most 2,073,599 and so within 24 bits. A strip that is
      // lost or shifted can't go unnoticed.
      for (int i = 0; i < surface.width * surface.height; ++i) surface.pixels[i] = i;
    });
    FillWindow(child.handle(), kBlue);
    MoveWindow(child.handle(), 300, 400, 50, 50);  // uncovers a part
    // The server may show the drawing a little later, so the comparison is repeated while messages
    // are served.
    EXPECT_TRUE(ServeMessagesUntil([&] {
      return observer.Look(window.handle(), 1920, 1080) == ReadPicture(window.handle());
    }));
  }
}

TEST(X11, TurnsTheUsersDoingsIntoMessages) {
  XServer server;
  setenv("ZENMO_SCREEN", "", 1);  // a display that opens is the default
  TestWindow window;
  FillWindow(window.handle(), kOrange);
  ASSERT_TRUE(server.Do("windowsize %w 1000 500", window.handle()));
  ASSERT_TRUE(window.WaitFor(WM_WINDOWPOSCHANGED));
  EXPECT_EQ(std::pair(window.position().cx, window.position().cy), std::pair(1000, 500));
  // The resize has wiped the orange: all 500,000 pixels are zero.
  EXPECT_EQ(std::ranges::count(server.Screenshot(window.handle()).pixels, 0u), 1000 * 500);

  // The right button is clicked first and must not pass for the left one: a single WM_LBUTTONDOWN
  // is expected below.
  ASSERT_TRUE(server.Do("mousemove --window %w 30 40 click 3 click 1", window.handle()));
  ASSERT_TRUE(window.WaitFor(WM_LBUTTONUP));
  ASSERT_EQ(window.Messages(WM_LBUTTONDOWN).size(), 1u);
  for (UINT number : {WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP}) {
    ASSERT_FALSE(window.Messages(number).empty());
    const LPARAM place = window.Messages(number).back().lParam;
    EXPECT_EQ(std::pair(PointerX(place), PointerY(place)), std::pair(30, 40));
  }

  OtherClient manager;
  manager.AskToClose(window.handle());
  EXPECT_TRUE(window.WaitFor(WM_CLOSE));
  EXPECT_FALSE(CanHoldNativeWindow(window.handle()));
}

TEST(X11, TheEchoOfAnEarlierResizeWipesNothing) {
  XServer server;
  TestWindow window;
  // The server reports each of these sizes back. If a late report, say of 40x40, were taken for a
  // resize by the user, it would wipe the orange that is filled in next.
  for (int side = 0; side <= 100; ++side) MoveWindow(window.handle(), 0, 0, side, side);
  FillWindow(window.handle(), kOrange);
  // Its events come behind all echoes.
  ASSERT_TRUE(server.Do("mousemove --window %w 5 5 click 1", window.handle()));
  ASSERT_TRUE(window.WaitFor(WM_LBUTTONUP));
  EXPECT_EQ(std::ranges::count(ReadPicture(window.handle()).pixels, kOrange), 100 * 100);
}

TEST(X11, AWindowLivesInAForeignParentAndEndsWithIt) {
  XServer server;
  auto toolkit = std::make_unique<OtherClient>();
  const HWND parent = toolkit->window();
  EXPECT_TRUE(CanHoldNativeWindow(parent));
  // A pointer whose low half is that id.
  const auto pointer = reinterpret_cast<HWND>(uintptr_t{0x7F00} << 32 | ToX11Id(parent));
  for (HWND unknown : {pointer, ToHandle(ToX11Id(parent) + 99)}) {
    EXPECT_FALSE(CanHoldNativeWindow(unknown));
    EXPECT_FALSE(TestWindow(1, 1, unknown).handle());
  }

  TestWindow window(100, 100, parent);
  FillWindow(window.handle(), kOrange);
  const Picture picture = server.Screenshot(parent);
  // The window covers 0 to 99 of the parent's 200 pixels each way, so (99, 99) is its last pixel
  // and (100, 100) is the parent's own.
  EXPECT_EQ(picture.At(99, 99), kOrange);
  EXPECT_EQ(picture.At(100, 100), kBlue);

  // This closes the toolkit's connection. Its window goes, and the server takes ours along, which
  // we learn from an event and therefore only by serving messages.
  toolkit = nullptr;
  EXPECT_TRUE(ServeMessagesUntil([&] { return !IsWindow(window.handle()); }));
}

TEST(X11, WindowsLiveOnWhenTheServerGoes) {
  for (const char* options : {"", "-extension MIT-SHM"}) {
    XServer server(options);
    TestWindow window(640, 480);
    EXPECT_TRUE(CanHoldNativeWindow(window.handle()));
    {
      // Fills go on from a second thread while the server dies, and must succeed throughout. At
      // the end of the block the jthread asks for a stop and joins, so nothing draws during the
      // checks that follow.
      std::jthread video([&](std::stop_token stop) {
        while (!stop.stop_requested()) EXPECT_TRUE(FillWindow(window.handle(), kBlue));
      });
      server.Kill();
    }
    EXPECT_FALSE(CanHoldNativeWindow(window.handle()));
    EXPECT_TRUE(MoveWindow(window.handle(), 0, 0, 2, 1));
    TestWindow child(1, 1, window.handle());
    EXPECT_TRUE(FillWindow(child.handle(), kOrange));
    // The move to 2x1 has wiped the blue, and the child covers the first of the two pixels.
    EXPECT_EQ(ReadPicture(window.handle()).pixels, (std::vector<uint32_t>{kOrange, 0}));
    EXPECT_TRUE(window.WaitFor(WM_WINDOWPOSCHANGED));
  }
}

}  // namespace
}  // namespace test
