// What every renderer does, in each of its set-ups.
#include <algorithm>
#include <cmath>

#include "platform/graph/media_time.h"
#include "tests/playcore/video/video_host.h"

// RECT lies in the global namespace, so googletest finds this printer only when it stands there
// too, outside the unnamed namespace below. ShowsWhite prints its rectangle through it.
void PrintTo(const RECT& rect, std::ostream* out) {
  *out << rect.left << " " << rect.top << " " << rect.right << " " << rect.bottom;
}

namespace {

using namespace test;

class EachRenderer : public VideoHost, public testing::WithParamInterface<Output> {
 protected:
  // The base constructor has set no preferred renderer by then, so this choice is the one that
  // holds when a test opens its clip.
  EachRenderer() { Prefer(GetParam()); }

  bool IsPresenter() const { return GetParam().renderer == kPresenter.renderer; }

  // Reads the window until the middle is grey enough and the lit area is exactly the place. The
  // area is measured only once the grey fits, so a failure may tell a new grey beside an older or
  // empty rectangle.
  testing::AssertionResult ShowsWhite(const RECT& place, int lowest, int highest) {
    RECT lit{};
    int grey = 0;
    const bool came = WaitForPicture([&](const Picture& picture) {
      grey = Grey(picture, picture.width / 2, picture.height / 2);
      return grey >= lowest && grey <= highest && (lit = LitArea(picture)) == place;
    });
    if (came) return testing::AssertionSuccess();
    return testing::AssertionFailure() << grey << " at " << testing::PrintToString(lit);
  }
  testing::AssertionResult ShowsBright(const RECT& place) { return ShowsWhite(place, 255, 255); }
  testing::AssertionResult ShowsDark(const RECT& place) {
    return IsPresenter() ? ShowsWhite(place, 95, 97) : ShowsWhite(place, 97, 97);
  }

  // A hold gives up after 200 ms, which a busy machine may need for one picture.
  void HoldDarkly(const std::function<void()>& command) {
    // The command runs anew on each attempt, so it must be one that can be repeated. After ten
    // attempts this returns without a failure, and the caller has to check the picture itself.
    for (int attempt = 0; attempt < 10; ++attempt) {
      command();
      const auto is_dark = [&] {
        const Picture picture = ReadPicture(window());
        // A fifth of the width lies in the white stripe of a numbered picture, and inside the
        // white clip too: 200 of 1000, where that picture starts at 167. Darkened white is about
        // 96, so 50 to 150 leaves out both black and full white.
        const int grey = Grey(picture, picture.width / 5, picture.height / 2);
        return grey > 50 && grey < 150;
      };
      if (ServeMessagesUntil(is_dark, base::TimeDelta::FromSeconds(1))) return;
    }
  }
};

TEST_P(EachRenderer, ShowsThePicturesInOrderAndInTimeThenEndsOnce) {
  WatchNumbers();
  ASSERT_TRUE(Open(MakeNumberedClip("count.mp4", 4, 4)));
  ASSERT_TRUE(Uses(GetParam()));
  ASSERT_TRUE(PlayToEnd());
  // The player is gone before the events are counted, so an end told while it shuts down would be
  // counted as well.
  player_ = nullptr;
  EXPECT_EQ(Count("ended"), 1);

  // The others leave out what a busy machine makes late.
  const std::vector<int> seen = numbers();
  // Four seconds of 25 pictures are the numbers 0 to 99, and the presenter has to show each of
  // them.
  if (IsPresenter()) {
    EXPECT_EQ(seen, Sequence(0, 99));
  }
  ASSERT_GE(seen.size(), 10u);
  EXPECT_TRUE(std::ranges::is_sorted(seen)) << testing::PrintToString(seen);

  // A picture is due at its number times 40 ms. Number 50 is due at 2 s, so a clock of 2.03 s
  // makes it 30 ms late. Those noted before the player told a position have a clock of -1 and are
  // left out.
  std::vector<double> late;
  for (const Shown& picture : shown()) {
    if (picture.clock >= 0) late.push_back(picture.clock - picture.number * 0.04);
  }
  std::ranges::sort(late);
  ASSERT_FALSE(late.empty());
  printf("%zu pictures, %.0f to %.0f ms late\n", seen.size(), late.front() * 1e3,
         late.back() * 1e3);
  // The middle one of the sorted values, so single early pictures don't matter, but half of them
  // may not be 20 ms early or more.
  EXPECT_GT(late[late.size() / 2], -0.02);
#ifndef ZENMO_SANITIZED
  EXPECT_LT(late.front(), 0.25);
#endif
}

TEST_P(EachRenderer, LeavesOutNothingOfASlowSilentClip) {
  const std::string clip =
      MakeMedia("slow.mp4", NumberedPictures(2, 3) + "-pix_fmt yuv420p -c:v libx264 -crf 10");
  // Two seconds of three pictures are the numbers 0 to 5. The list is empty at first, so the clip
  // is played at least once, and again only while a number is missing.
  for (int attempt = 0; attempt < 4 && numbers() != Sequence(0, 5); ++attempt) {
    ASSERT_TRUE(Open(clip));
    // Black has no number. Filling before the watch starts keeps the last attempt's picture out of
    // the new list.
    FillWindow(window(), 0);
    WatchNumbers();
    PlayInfo info{};
    player_->GetPlayInfo(&info);
    // The last picture starts at 1.67 s, so two seconds are reached only if its own third of a
    // second counts.
    EXPECT_GE(info.duration, 2 * kUnitsPerSecond);
    ASSERT_TRUE(PlayToEnd());
  }
  EXPECT_EQ(numbers(), Sequence(0, 5));
}

TEST_P(EachRenderer, FitsThePictureAndDarkensItWhilePaused) {
  Resize(1000, 500);
  // A fill that isn't black: LitArea would take in the borders if the renderer didn't paint them
  // black.
  FillWindow(window(), 0x123456);
  ASSERT_TRUE(Open(MakeWhiteClip("640x480")));
  player_->Play();
  // At a height of 500 the picture is 667 wide, which leaves 167 on either side. The presenter's
  // picture ends one row earlier.
  const RECT place{167, 0, 833, IsPresenter() ? 499 : 500};
  ASSERT_TRUE(ShowsBright(place));
  HoldDarkly([&] {
    // Playing again before the pause gives each attempt a new hold.
    player_->Play();
    Settle();
  });
  ASSERT_TRUE(ShowsDark(place));
  Resize(400, 500);
  // Still paused, so the renderer has to draw the held picture again in its new size: 400 by 300,
  // with 100 above and below.
  EXPECT_TRUE(ShowsDark({0, 100, 400, 400}));
  player_->Play();
  EXPECT_TRUE(ShowsBright({0, 100, 400, 400}));
  Resize(1000, 500);
  EXPECT_TRUE(ShowsBright(place));
}

TEST_P(EachRenderer, HonoursWidePixels) {
  Resize(400, 500);
  ASSERT_TRUE(Open(MakeWhiteClip("720x576", "-aspect 16:9")));
  player_->Play();
  // At 16:9 a width of 400 gives a height of 225, so 137 are left above. By its pixels alone,
  // 720x576 would be 320 high.
  EXPECT_TRUE(ShowsBright({0, 137, 400, 362}));
  Resize(1000, 1000);
  EXPECT_TRUE(ShowsBright({0, 219, 1000, 781}));
}

TEST_P(EachRenderer, ASeekWhilePausedShowsTheNewPlaceDarkened) {
  ASSERT_TRUE(Open(MakeNumberedClip("count.mp4", 4, 4)));
  player_->Play();
  Settle();
  for (const int number : {70, 41}) {
    HoldDarkly([&] {
      // The middle of the picture's 40 ms, so that rounding can't lead to a neighbour: number 70
      // is sought at 2820 ms, in units of 100 ns. Neither 70 nor 41 is a key picture, as these
      // come every 30, so the decoder has to start at 60 or 30.
      player_->Seek((20 + 40 * number) * 10'000);
      EXPECT_TRUE(WaitForPicture([&](const Picture& shown) { return NumberOf(shown) == number; }));
      Settle();
    });
    EXPECT_TRUE(WaitForPicture([&](const Picture& shown) {
      return NumberOf(shown) == number && std::abs(Grey(shown, 20, 60) - 96) <= 3;
    }));
  }
}

TEST_P(EachRenderer, ASeekIntoASlideShowsIt) {
  // The tenth one lasts for ten seconds more than the others.
  ASSERT_TRUE(Open(MakeMedia("slides.mp4",
                             NumberedPictures(1) +
                                 "-f lavfi -i sine=d=12 -vf \"setpts='PTS+if(gte(N,10),10/TB,0)'\" "
                                 "-fps_mode vfr -pix_fmt yuv420p -c:v libx264 -crf 10")));
  player_->Play();
  ASSERT_TRUE(WaitForNumber(0));
  // Number 9 is due at 0.36 s and number 10 only at 10.4 s, so five seconds fall into the time of
  // number 9, far from the start of any picture.
  player_->Seek(5 * kUnitsPerSecond);
  EXPECT_TRUE(WaitForPicture([](const Picture& shown) { return NumberOf(shown) == 9; }));
}

TEST_P(EachRenderer, HasTheColoursThatFfmpegMakes) {
  const struct {
    std::string source;
    const char* matrix;
  } cases[] = {{"smptebars=s=768x576", "bt601"}, {"smptehdbars=s=960x720", "bt709"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.source);
    const std::string clip = MakeMedia(
        "bars.mp4", "-f lavfi -i " + c.source + ":r=2:d=20 -pix_fmt yuv420p -preset ultrafast");
    // The reference has the window's size of 160x120, so one x and y serve for both. Each pixel is
    // three bytes: red, green, blue.
    const std::string rgb = ReadFile(MakeMedia(
        "bars.rgb", "-i " + clip + " -frames 1 -f rawvideo -pix_fmt rgb24 -vf scale=160:120:" +
                        "in_color_matrix=" + c.matrix + ":flags=full_chroma_int+accurate_rnd"));
    ASSERT_TRUE(Open(clip));
    FillWindow(window(), 0);
    player_->Play();
    int worst = 0;
    EXPECT_TRUE(WaitForPicture([&](const Picture& picture) {
      const bool hd = c.matrix == std::string("bt709");
      // Starts anew for each picture read, since one picture has to match in all bars by itself.
      worst = 0;
      for (int bar = 0; bar < 7; ++bar) {
        // The middle of each of seven bars. The HD pattern has a border of 20 on each side, so its
        // bars share 120: the first is read at 28, the last at 131. In the other they are read at
        // 11 and 148.
        const int x = hd ? 20 + 120 * (2 * bar + 1) / 14 : 160 * (2 * bar + 1) / 14, y = 30;
        for (int colour = 0; colour < 3; ++colour) {
          const int shown = picture.At(x, y) >> (16 - 8 * colour) & 0xFF;
          const int wanted = static_cast<uint8_t>(rgb.at(3 * (160 * y + x) + colour));
          worst = std::max(worst, std::abs(shown - wanted));
        }
      }
      return worst <= 4;
    }));
    printf("off by %d\n", worst);
  }
}

TEST_P(EachRenderer, PlaysOnWhenTheHostDestroysItsWindow) {
  ASSERT_TRUE(Open(MakeNumberedClip("count.mp4", 1.5, 1.5)));
  player_->Play();
  ASSERT_TRUE(WaitForNumber(0));
  DestroyWindow(window());
  // Pausing and then playing on makes the player carry out commands without its window, too.
  player_->Pause();
  EXPECT_TRUE(PlayToEnd());
  EXPECT_EQ(Count("error"), 0);
}

TEST_P(EachRenderer, KeepsThePictureWhenTheSoundMovesToAnotherDevice) {
  struct : zenmo::Implements<IDeviceNameSink> {
    void OnDevice(const wchar_t* name) override { names.push_back(name); }
    void OnSelectedDevice(const wchar_t*) override {}
    std::vector<std::wstring> names;
  } devices;
  config()->EnumOutputDevices(&devices);
  // With a single device the first and the last would be the same, and nothing would move.
  ASSERT_GT(devices.names.size(), 1u);
  for (const double sound : {1.5, 0.0}) {
    ASSERT_TRUE(Open(MakeNumberedClip("count.mp4", 1.5, sound)));
    PlayInfo info{};
    player_->GetPlayInfo(&info);
    // Without a sound stream the rate is 0, and choosing a device must still succeed and leave the
    // pictures running.
    EXPECT_EQ(info.sample_rate, sound > 0 ? 44100 : 0);
    WatchNumbers();
    player_->Play();
    for (const std::wstring& name : {devices.names.back(), devices.names.front()}) {
      ASSERT_TRUE(config()->SelectOutputDevice(name.c_str()));
    }
    ASSERT_TRUE(WaitFor("ended"));
    EXPECT_GT(numbers().size(), 2u);
  }
}

// The test names come from PrintTo for Output, so an output's name may have only letters, digits
// and underscores.
INSTANTIATE_TEST_SUITE_P(Video, EachRenderer, testing::ValuesIn(kOutputs),
                         testing::PrintToStringParamName());

}  // namespace
