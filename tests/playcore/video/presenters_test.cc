// The player's two presenters, when devices fail, sources stall and users are restless.
#include <ctime>
#include <random>
#include <thread>

#include "platform/base/waitable_event.h"
#include "platform/video/direct3d/graphics_card.h"
#include "platform/video/pixels/drawing.h"
#include "tests/playcore/video/video_host.h"
#include "tests/playcore/watched_stream.h"
#include "tests/support/threads.h"

namespace {

using namespace test;

// Puts the presenters under strain through the settings of one shared GraphicsCard: how many
// surfaces it still gives, how many adapters it has, and when its devices fail. The tests open a
// clip, disturb the device, the source or the playback, and check the pictures seen in the window,
// the output in use and the number of devices made. Others measure processor time to show that a
// waiting player rests, or count the threads and buffers that remain after it is gone.
constexpr char kSchedulerThread[] = "evr_present_schedule";

class Presenters : public VideoHost {
 protected:
  // The card belongs to the whole process, so its settings would otherwise reach the next test.
  ~Presenters() override {
    card_.surfaces_left = INT32_MAX;
    card_.needs_power_of_two_textures = false;
    card_.adapters = 1;
    card_.window_on_second_monitor = nullptr;
  }

  // Of one core, over half a second.
  double ProcessorShare() {
    const std::clock_t before = std::clock();
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    // The clock counts the processor time of all threads in the process. Twice the time used in
    // half a second is the share: 5 ms give 0.01.
    return 2.0 * static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC;
  }
  bool BecomesIdle() {
#ifdef ZENMO_SANITIZED
    constexpr double kIdle = 0.1;
#else
    constexpr double kIdle = 0.02;
#endif
    // One quiet half second is enough. This thread sleeps through each measurement, and messages
    // are served only in between.
    return ServeMessagesUntil([&] { return ProcessorShare() < kIdle; });
  }

  video::GraphicsCard& card_ = video::GraphicsCard::Get();
};

TEST_F(Presenters, TheOwnOneIsTheDefaultUnlessTheHostForbidsIt) {
  const std::string clip = MakeWhiteClip("64x48");
  for (const bool allowed : {true, false}) {
    config()->SetExtraOption(allowed);
    ASSERT_TRUE(Open(clip));
    player_->Play();
    ASSERT_TRUE(WaitForPicture([](const Picture& shown) { return Grey(shown, 80, 60) == 255; }));
    EXPECT_TRUE(Uses(allowed ? kPresenter : kVmr7));
    // Waited for in both cases, since a thread may take a moment to start or end.
    EXPECT_TRUE(ServeMessagesUntil([&] { return HasThread(kSchedulerThread) == allowed; }));
  }
}

class WideFrames : public Presenters,
                   public testing::WithParamInterface<std::tuple<Output, std::string>> {};

TEST_P(WideFrames, AreFittedAlsoWithTexturesOfAPowerOfTwo) {
  const auto& [output, size] = GetParam();
  card_.needs_power_of_two_textures = true;
  Resize(1000, 1000);
  Prefer(output);
  ASSERT_TRUE(Open(MakeWhiteClip(size, "-aspect 16:9 -r 2")));
  EXPECT_TRUE(Uses(output));
  player_->Play();
  EXPECT_TRUE(WaitForPicture([](const Picture& shown) {
    // At 16:9 a width of 1,000 gives a height of 562.5, so the picture lies from about 219 to 781.
    // The point close to its lower right corner would be dark if the unused part of an enlarged
    // texture were shown too.
    return Grey(shown, 990, 775) == 255 && LitArea(shown) == RECT{0, 219, 1000, 781};
  }));
}

INSTANTIATE_TEST_SUITE_P(Presenters, WideFrames,
                         testing::Combine(testing::Values(kPresenter, kAllocator),
                                          testing::Values("1280x720", "720x576")));

TEST_F(Presenters, APausedPictureStaysThroughAResizeAndASeekShowsJustOne) {
  ASSERT_TRUE(Open(MakeNumberedClip("count.mp4", 4, 0)));
  player_->Play();
  Settle();
  ASSERT_TRUE(BecomesIdle());
  for (const int number : {64, 0}) {
    const int before = NumberOf(ReadPicture(window()));
    WatchNumbers();
    // Picture 64 begins at 2,560 ms, or 25,600,000 units.
    player_->Seek(40 * number * 10'000);
    ASSERT_TRUE(WaitForPicture([&](const Picture& shown) { return NumberOf(shown) == number; }));
    // Gives 264 by 198 and then 200 by 150, so the size changes in both rounds and stays 4:3.
    Resize(200 + number, 150 + number * 3 / 4);
    Settle();
    EXPECT_TRUE(WaitForPicture([&](const Picture& shown) { return NumberOf(shown) == number; }));
    std::vector<int> seen = numbers();
    std::erase(seen, before);  // a repaint
    // Leaving out the old picture is sound only because it differs from the target. What remains
    // must be the target alone, with none of the pictures on the way to it.
    EXPECT_EQ(seen, std::vector<int>{number});
  }
}

TEST_F(Presenters, DarkenSlidesInEachPauseAndNoLonger) {
  // One picture in five seconds, so each slide stands long enough to be darkened.
  const std::string slides = MakeWhiteClip("64x48", "-t 30 -r 1/5", "slides.mp4");
  const auto grey = [this] { return Grey(ReadPicture(window()), 80, 60); };
  const auto brightens = [&] {
    // Two seconds are too short for help from the next slide: after the seek to 17 s it is due at
    // 20 s. The brightness must come from playing on.
    return ServeMessagesUntil([&] { return grey() == 255; }, base::TimeDelta::FromSeconds(2));
  };
  // Excludes both black, where nothing is shown, and the full white of 255.
  const auto is_dark = [&] { return grey() > 0 && grey() < 200; };
  ASSERT_TRUE(Open(slides));
  player_->Play();
  EXPECT_TRUE(brightens());
  Settle();
  EXPECT_TRUE(ServeMessagesUntil(is_dark));
  player_->Seek(170'000'000);
  Settle();
  EXPECT_TRUE(ServeMessagesUntil(is_dark));
  player_->Play();
  EXPECT_TRUE(brightens());
}

TEST_F(Presenters, ASeekBackFromTheLastPicturesPlaysAllAgain) {
  // Slow, so that the stream has ended while its last pictures wait.
  const std::string clip =
      MakeMedia("slow.mp4", NumberedPictures(3, 2) + "-pix_fmt yuv420p -crf 10 -bf 0");
  for (int attempt = 0; attempt < 5; ++attempt) {
    ASSERT_TRUE(Open(clip));
    WatchNumbers();
    player_->Play();
    // Four of the six pictures are out, so the last two may still be waiting when the seek comes.
    ASSERT_TRUE(ServeMessagesUntil([&] { return numbers().size() >= 4; }));
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    player_->Seek(0);
    ASSERT_TRUE(WaitFor("ended"));
    if (numbers() != Sequence(0, 5)) break;  // else the end came before the seek
  }
  const std::vector<int> seen = numbers();
  // At least four from before the seek and all six after it.
  ASSERT_GE(seen.size(), 10u);
  EXPECT_EQ(std::vector<int>(seen.end() - 6, seen.end()), Sequence(0, 5));
}

TEST_F(Presenters, PicturesGoOnAfterTheSourceHasStalled) {
  // Noise makes it large: it isn't all read when it begins.
  const std::string clip = MakeNumberedClip("large.mkv", 4, 0, "-vf noise=c1s=5:c1f=t -crf 1");
  const auto half = static_cast<int64_t>(ReadFile(clip).size() / 2);
  // Signalled at first, so that the opening may read behind the middle freely; it is reset just
  // before playing.
  base::WaitableEvent flows(true, true);
  std::atomic<bool> stalled{false};
  const auto stream = zenmo::Make<WatchedStream>(clip, [&](int64_t position) {
    if (position > half && !flows.IsSignaled()) stalled = true;
    // Holds up the reading thread itself, as a slow source would.
    if (position > half) flows.Wait();
  });
  player_->OpenStream(stream.get(), nullptr, nullptr);
  ASSERT_TRUE(WaitFor("opened"));
  WatchNumbers();
  flows.Reset();
  player_->Play();
  EXPECT_TRUE(ServeMessagesUntil([&] { return stalled.load(); }));
  // Twice, so that one chance lull isn't enough: a player that waits for data must not spin.
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(BecomesIdle());
  EXPECT_LT(numbers().size(), 100u);
  flows.Signal();
  EXPECT_TRUE(WaitFor("ended"));
  // The stream's callback refers to locals of this test, while the player belongs to the fixture
  // and would outlive them.
  player_ = nullptr;
  EXPECT_EQ(numbers(), Sequence(0, 99));
}

TEST_F(Presenters, ALostDeviceIsReplacedInMidPlay) {
  const std::string clip = MakeMedia("long.mp4", NumberedPictures(10, 10) + "-pix_fmt yuv420p");
  const struct {
    Output output;
    HRESULT failure;  // S_OK moves the window to another monitor
  } cases[] = {{kPresenter, D3DERR_DEVICELOST},
               {kPresenter, D3DERR_DEVICEHUNG},
               {kAllocator, D3DERR_DEVICELOST},
               {kAllocator, S_OK}};
  // The last case needs a second adapter for the window to move to.
  card_.adapters = 2;
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.output.name << c.failure);
    Prefer(c.output);
    ASSERT_TRUE(Open(clip));
    ASSERT_TRUE(Uses(c.output));
    WatchNumbers();
    player_->Play();
    ASSERT_TRUE(ServeMessagesUntil([&] { return numbers().size() >= 3; }));
    const int devices = card_.devices_made;
    if (c.failure == S_OK) card_.window_on_second_monitor = window();
    if (c.failure != S_OK) card_.FailDevices(c.failure);
    const double start = Now();
    const size_t before = numbers().size();
    // The first new number shows that the picture is back; the four asked for below show that
    // playing goes on.
    EXPECT_TRUE(ServeMessagesUntil([&] { return numbers().size() > before; }));
    printf("back after %.0f ms\n", (Now() - start) * 1e3);
    EXPECT_TRUE(ServeMessagesUntil([&] { return numbers().size() >= before + 4; }));
    // Just one new device, so the player neither keeps the lost one nor makes several in a row.
    EXPECT_EQ(card_.devices_made, devices + 1);
  }
  EXPECT_EQ(Count("error"), 0);
}

TEST_F(Presenters, ADeviceThatCannotBeReplacedGivesAnError) {
  const std::string clip = MakeWhiteClip("64x48");
  for (const HRESULT failure : {D3DERR_DEVICEREMOVED, D3DERR_DEVICELOST}) {
    // The round before has left the card nearly without surfaces, and the next opening needs them.
    card_.surfaces_left = INT32_MAX;
    ASSERT_TRUE(Open(clip));
    ASSERT_TRUE(Uses(kPresenter));
    player_->Play();
    ASSERT_TRUE(WaitForPicture([](const Picture& shown) { return Grey(shown, 80, 60) == 255; }));
    card_.surfaces_left = 2;  // for a device, but not for its samples
    card_.FailDevices(failure);
    EXPECT_TRUE(WaitFor("error"));
  }
}

TEST_F(Presenters, AnotherRendererTakesOverWhenTheDeviceFailsAtTheOpen) {
  const std::string clip = MakeWhiteClip("64x48");
  for (const int surfaces : {0, 3}) {
    card_.surfaces_left = surfaces;
    ASSERT_TRUE(Open(clip));
    EXPECT_TRUE(Uses(kVmr7));
    // Set again, because the opening above may have used some up.
    card_.surfaces_left = surfaces;
    Prefer(kAllocator);
    ASSERT_TRUE(Open(clip));
    EXPECT_TRUE(Uses(kOutputs[4]));
    // Takes back the preference, so that the next round begins with the default output again.
    config()->SetOutputOptions(&GUID_NULL, 0);
  }
  card_.surfaces_left = INT32_MAX;
  // Only one adapter is set here, so none belongs to the monitor that the window is on.
  card_.window_on_second_monitor = window();  // which no adapter reports
  ASSERT_TRUE(Open(clip));
  EXPECT_TRUE(Uses(kVmr7));
}

class RestlessUser : public Presenters, public testing::WithParamInterface<int> {};

TEST_P(RestlessUser, LeavesNoThreadOrSurfaceBehind) {
  const std::string clips[] = {MakeNumberedClip("count.mp4", 1, 1),
                               MakeNumberedClip("count.mkv", 1, 1),
                               MakeNumberedClip("silent.mp4", 0.3, 0)};
  // The parameter is the seed, so a failing case replays the same choices, though not the same
  // timing.
  std::mt19937 random(GetParam());
  for (int step = 0; step < 50; ++step) {
    // The first step is an opening, so that the others have something to act on. Of the twelve
    // values 9 to 11 play, which makes that the most frequent choice.
    switch (step == 0 ? 0 : random() % 12) {
      case 0:
      case 1:
        Prefer(random() % 2 ? kPresenter : random() % 2 ? kAllocator : kOutputs[random() % 8]);
        ASSERT_TRUE(Open(clips[random() % 3]));
        break;
      case 2: player_->Stop(); break;
      case 3: player_->Pause(); break;
      case 4: card_.FailDevices(D3DERR_DEVICELOST); break;
      case 5:
      case 6: Resize(random() % 300, random() % 300); break;
      // Sizes run from 0 to 299, so a window without any area comes up too.
      case 7:
      case 8: player_->Seek(random() % 12'000'000); break;
      // Up to 1.2 s, which is behind the end of each of the clips.
      default: player_->Play();
    }
    // The condition is never met, so this just serves messages for 0 to 99 ms and lets the next
    // step fall at a random moment.
    ServeMessagesUntil([] { return false; }, base::TimeDelta::FromMilliseconds(random() % 100));
  }
  player_ = nullptr;
  // Checked at once: the buffers must be gone when the player's release returns, while the threads
  // below get time to end.
  EXPECT_EQ(video::PictureBuffer::LivingCount(), 0);
  EXPECT_TRUE(ServeMessagesUntil(
      [] { return !HasThread(kSchedulerThread) && !HasThread("VideoRendererMessageThread"); }));
}

INSTANTIATE_TEST_SUITE_P(Presenters, RestlessUser, testing::Range(0, 10));

}  // namespace
