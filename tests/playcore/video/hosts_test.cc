// How hosts and their windows fare with video.
#include <csignal>

#include "platform/base/encodings.h"
#include "platform/shared/testing/x_server.h"
#include "playcore/include/older_player.h"
#include "tests/playcore/video/video_host.h"

namespace {

using namespace test;

// Looks at video from the host's side: what becomes of its window procedure, its messages and its
// pointer, and whether whole programs run. The first two tests use the VideoHost fixture. The
// older interface gets a window of its own and asks for it by message. The last two start the
// example player as a separate process, once on a virtual screen whose pixels are read back and
// once with no display at all.
TEST_F(VideoHost, TwoPlayersShareAWindowAndGiveItBack) {
  const WNDPROC own = GetWindowProc(window());
  const std::string clip = MakeWhiteClip("64x48");
  for (const bool older_goes_first : {true, false}) {
    Sink other_sink;
    scoped_refptr<ICorePlayer2> other;
    CreatePlayer2(other.Receive(), &other_sink, &provider_);
    other->OpenStream(OpenFile(clip).get(), nullptr, nullptr);
    ASSERT_TRUE(other_sink.WaitFor("opened 0", 30));
    ASSERT_TRUE(Open(clip));
    EXPECT_NE(GetWindowProc(window()), own);
    // The procedure is replaced at this point, yet the host's own messages must still get through
    // to it.
    PostMessageW(window(), 0x500, 1, 0);
    EXPECT_TRUE(window_.WaitFor(0x500, 1));

    if (older_goes_first) {
      other = nullptr;
      EXPECT_TRUE(Uses(kPresenter));
    }
    player_->Stop();
    ASSERT_TRUE(WaitFor("stopped"));
    // In the second round the other player is still there when this one stops. Whichever goes
    // last, the host's procedure has to be back.
    other = nullptr;
    EXPECT_EQ(GetWindowProc(window()), own);
  }
}

TEST_F(VideoHost, ThePointerReachesTheHostThroughTheRenderersWindow) {
  Prefer(kVmr7);
  Resize(300, 120);
  ASSERT_TRUE(Open(MakeWhiteClip("64x48")));
  player_->Play();
  ASSERT_TRUE(WaitFor("playing"));
  Click(window(), 150, 60);
  ASSERT_TRUE(window_.WaitFor(WM_LBUTTONUP));
  // The 4:3 picture is 160 wide and begins at x = 70. Counted from its edge the click would be at
  // 80, so 150 shows that the host gets its own window's coordinates.
  EXPECT_EQ(PointerX(window_.Messages(WM_LBUTTONUP)[0].lParam), 150);
}

TEST(OlderPlayerVideo, AsksForTheWindowAndShowsThePicture) {
  TestWindow window(160, 120);
  window.set_handler([&](const MSG& message) {
    // The message carries in wParam the address where the host has to put its window handle.
    if (message.message == 0x2418) *reinterpret_cast<HWND*>(message.wParam) = window.handle();
    return 0;
  });
  const std::wstring clip = base::UTF8ToWide(MakeNumberedClip("count.mp4", 4, 4));
  scoped_refptr<ICorePlayer> player;
  ASSERT_EQ(CreateCorePlayer(player.Receive(), window.handle()), S_OK);
  player->OpenPath(clip.c_str(), nullptr);
  player->Play();
  EXPECT_TRUE(ServeMessagesUntil([&] { return NumberOf(ReadPicture(window.handle())) > 5; }));
  EXPECT_EQ(window.Messages(0x2418).size(), 1u);

  // A host that fetches no message any more can release it all the same.
  player->OpenPath(clip.c_str(), nullptr);
  const double start = Now();
  // This thread serves no messages during the release, so a player that waited for one to be
  // answered would hang here.
  player = nullptr;
  EXPECT_LT(Now() - start, 10);
}

TEST(ExamplePlayerVideo, ShowsTheClipOnARealScreen) {
  const std::string clip = MakeMedia(
      "bars.mp4", "-f lavfi -i smptebars=s=640x480:r=5:d=100 -pix_fmt yuv420p -preset ultrafast");
  XServer server;
  const std::string play = base::OwnModuleFolder().Append(L"play").AsUTF8();
  // The shell prints its process id and is then replaced by the player, which keeps that id. So
  // the number read below is the player's own.
  FILE* output = popen(("echo $$; exec " + play + " " + clip).c_str(), "r");
  int process = 0;
  ASSERT_EQ(fscanf(output, "%d", &process), 1);

  const bool shown = ServeMessagesUntil([&] {
    const std::string screen = ReadFile(
        MakeMedia("screen.raw",
                  "-f x11grab -s 960x540 -i \"$DISPLAY\" -frames:v 1 -f rawvideo -pix_fmt bgr0"));
    const auto is_about = [&](int x, uint32_t colour) {
      uint32_t pixel = 0;
      // Row 100 of a screen 960 wide, at 4 bytes a pixel: x = 270 is at byte 385,080.
      screen.copy(reinterpret_cast<char*>(&pixel), 4, 4 * (100 * 960 + x));
      // Only the top bit of each channel counts, so that small errors of colour don't matter.
      return (pixel & 0x808080) == colour;
    };
    // Black beside it, yellow and blue in it.
    return is_about(100, 0) && is_about(270, 0x808000) && is_about(790, 0x000080);
  });
  EXPECT_TRUE(shown);
  // Comes before pclose, which waits for the process; the clip would go on for 100 s.
  kill(process, SIGTERM);
  pclose(output);
}

TEST(ExamplePlayerVideo, PlaysWithoutADisplay) {
  const std::string play = base::OwnModuleFolder().Append(L"play").AsUTF8();
  const std::string command = "env -u DISPLAY -u ZENMO_SCREEN " + play + " " +
                              MakeNumberedClip("count.mp4", 0.5, 0.5) + " >/dev/null";
  EXPECT_EQ(system(command.c_str()), 0);
}

}  // namespace
