/*
 * Plays the renderer, the splitter and the device at once, and judges the clock by whether its
 * time moves. Each test begins with Run, which makes the present the start, so that Now gives
 * stream time from then on. It then queues frames, reports them as played and looks at what the
 * clock makes of them. No sound device takes part: the counts passed in are all the sound there
 * is.
 */
#include "platform/sound/renderers/sound_clock.h"

#include <gtest/gtest.h>

#include "platform/base/waitable_event.h"

namespace sound {
namespace {

// A frame lasts a millisecond, so 200'000 frames are 200 seconds, far more than a test takes.
constexpr int kRate = 1000;
constexpr REFERENCE_TIME kMillisecond = kUnitsPerSecond / 1000;

class SoundClockTest : public testing::Test {
 protected:
  // Until Run has set `start`, this is the clock's own time, which is what Run needs.
  REFERENCE_TIME Now() {
    REFERENCE_TIME now = 0;
    EXPECT_EQ(S_OK, clock->GetTime(&now));
    return now - start;
  }
  bool Moves() {
    const REFERENCE_TIME before = Now();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    return Now() > before;
  }
  void Run() {
    start = Now();
    clock->Run(start);
  }

  const scoped_refptr<SoundClock> clock = zenmo::Make<SoundClock>();
  REFERENCE_TIME start = 0;
};

TEST_F(SoundClockTest, KeepsThePaceOfTheDeviceAndWaitsOnlyInsideASegment) {
  Run();
  EXPECT_TRUE(Moves());
  clock->OnQueued(200'000, kRate, 0);
  clock->OnPlayed(100'000, {});  // a very fast device
  EXPECT_EQ(100 * kUnitsPerSecond, Now());
  EXPECT_FALSE(Moves());
  clock->Pause();
  EXPECT_TRUE(Moves());
  // The pause let the clock go past the 100 seconds that were heard. With the same start it is now
  // ahead of the sound, so it stands.
  clock->Run(start);
  EXPECT_FALSE(Moves());
  clock->EndSegment();
  EXPECT_TRUE(Moves());
}

TEST_F(SoundClockTest, CountsWhatTheDeviceStillHolds) {
  Run();
  clock->OnQueued(500'000, kRate, 0);
  clock->OnPlayed(500'000, base::TimeDelta::FromSeconds(200));
  // Of the 500 seconds taken, the last is heard in 200, so 300 have been heard. The wide margin
  // allows for a slow machine.
  EXPECT_NEAR(Now(), 300 * kUnitsPerSecond, 50 * kUnitsPerSecond);
  EXPECT_NEAR(clock->Unheard().InSecondsF(), 200, 50);
  EXPECT_TRUE(Moves());
}

TEST_F(SoundClockTest, WaitsForSoundThatBeginsLateAndNeverStepsBack) {
  Run();
  ASSERT_TRUE(Moves());
  const REFERENCE_TIME ahead = Now();
  // This frame ends at 1 ms of stream time, which the clock has already passed.
  clock->OnQueued(1, kRate, 0);
  clock->OnPlayed(1, {});
  EXPECT_GE(Now(), ahead);
  EXPECT_FALSE(Moves());
  EXPECT_EQ(kMillisecond, clock->Heard());
}

TEST_F(SoundClockTest, DoesNotWaitForABlockedSplitter) {
  Run();
  clock->OnQueued(2, kRate, 0);
  clock->SetSplitterBlocked(true);
  clock->OnPlayed(1, {});
  EXPECT_FALSE(Moves());  // there is still something to play
  // Now nothing is left to play and the blocked splitter brings nothing new, so the segment is
  // over.
  clock->OnPlayed(1, {});
  EXPECT_TRUE(Moves());
  EXPECT_FALSE(clock->Heard());
}

TEST_F(SoundClockTest, AdvisesByItsOwnTime) {
  Run();
  clock->OnQueued(200'000, kRate, 0);
  const REFERENCE_TIME standing = Now();
  base::WaitableEvent due(true, false);
  intptr_t cookie = 0;
  ASSERT_EQ(S_OK, clock->AdviseTime(start, standing + kMillisecond, &due, &cookie));
  // Due after one millisecond of the clock's time, which doesn't pass while no frame is played.
  EXPECT_FALSE(due.TimedWait(base::TimeDelta::FromMilliseconds(50)));
  clock->OnPlayed(200'000, {});
  due.Wait();
}

}  // namespace
}  // namespace sound
