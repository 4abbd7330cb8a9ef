/*
 * Drives an AsyncPlaybackControl through its public calls and checks which events come, and in
 * what order. Events turns callbacks into strings under a mutex; TakeUpTo waits for a given one
 * and empties the list, so a check sees only what came since the last. Failures are observed
 * through ErrorListener. The media is a tone of one second, short enough to be played to its end.
 */
#include "playcore/engine/async_playback_control.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>

#include "platform/base/encodings.h"
#include "platform/base/waitable_event.h"
#include "platform/sound/silent_device.h"
#include "platform/sound/test_device.h"
#include "tests/support/media.h"

namespace playcore {
namespace {

using testing::ElementsAre;

// Notes down states and volumes.
class Events : public PlaybackEvents {
 public:
  // All events up to this one, which has ten seconds to come.
  std::vector<std::string> TakeUpTo(const std::string& last) {
    std::unique_lock hold(mutex_);
    auto has_come = [&] { return std::ranges::find(events_, last) != events_.end(); };
    // The result isn't needed: after a timeout the caller gets what has come so far, and its
    // comparison shows what is lacking.
    changed_.wait_for(hold, std::chrono::seconds(10), has_come);
    // Also takes events that came after `last`, so the next call starts with an empty list.
    return std::exchange(events_, {});
  }

  void OnPlaybackState(intptr_t, PlaybackState state) override {
    switch (state) {
      case PlaybackState::kPlaying: return Note("playing");
      case PlaybackState::kStopped: return Note("stopped");
      case PlaybackState::kPaused: return Note("paused");
      case PlaybackState::kOpened: return Note("opened");
      case PlaybackState::kEnded: return Note("ended");
      case PlaybackState::kOpening: return Note("opening");
      case PlaybackState::kBufferingDone: return Note("buffering done");
    }
  }
  void OnPlaybackNotification(intptr_t, PlaybackNotification notification, int64_t) override {
    bool waits = notification == PlaybackNotification::kBufferingPercent;
    // The flag is never cleared, so one Events object notes "waiting" once at most, even if a test
    // buffers twice. Other notifications leave it alone.
    if (waits && !std::exchange(noted_waiting_, true)) Note("waiting");
  }
  void OnVolumeLevel(int level) override { Note("volume " + std::to_string(level)); }

 private:
  void Note(std::string event) {
    std::lock_guard hold(mutex_);
    events_.push_back(std::move(event));
    changed_.notify_all();
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<std::string> events_;
  bool noted_waiting_ = false;  // it is told ten times a second
};

OpenRequest RequestForTone() {
  OpenRequest request;
  request.path = base::UTF8ToWide(
      test::MakeMedia("tone.wav", "-f lavfi -i sine=440:r=44100:d=1 -c:a pcm_s16le"));
  return request;
}

TEST(AsyncPlaybackControl, SplitsTheVolumeBetweenRendererAndAmplifier) {
  // Declared before the control, which has a pointer to it, and so destroyed after it.
  Events events;
  AsyncPlaybackControl control(&events);
  control.SetVolume(150);
  control.SetMute(true);
  control.SetVolume(80);
  control.SetMute(false);
  // Muting is told as volume 0. The 80 set meanwhile must be in force after the mute, and the list
  // has it once although two calls follow the mute.
  EXPECT_THAT(events.TakeUpTo("volume 80"), ElementsAre("volume 150", "volume 0", "volume 80"));
}

TEST(AsyncPlaybackControl, WaitsForData) {
  Events events;
  AsyncPlaybackControl control(&events);
  control.Open(RequestForTone());
  control.BufferingStarted();
  // The wait is told although Play hasn't been called yet.
  EXPECT_THAT(events.TakeUpTo("waiting"), ElementsAre("opening", "opened", "waiting"));
  control.Play();
  control.Pause();
  // The end of the wait has to be told in the paused state, too.
  control.BufferingStopped();
  EXPECT_THAT(events.TakeUpTo("buffering done"),
              ElementsAre("playing", "paused", "buffering done"));
  control.Play();
  // Waits until the tone has played out and drops the events up to there.
  events.TakeUpTo("ended");

  control.BufferingStarted();  // too late
  // Nobody calls BufferingStopped here; the control has to report the end of the wait by itself. A
  // further "waiting" would not show, as Events has noted one already.
  EXPECT_THAT(events.TakeUpTo("buffering done"), ElementsAre("buffering done"));
}

class ErrorListener : public zenmo::Implements<IMediaErrorEventSink> {
 public:
  void OnOpenFailure(intptr_t, HRESULT result) override { open_failure = result; }
  void OnPlaybackFailure(intptr_t, LONG, intptr_t, intptr_t) override { failed.Signal(); }
  void OnRecoveryStarted(intptr_t) override {}
  void OnRecoverySlow(intptr_t) override {}

  // Atomic because the callback may come on another thread than the one that reads it.
  std::atomic<HRESULT> open_failure{S_OK};
  base::WaitableEvent failed{false, false};
};

TEST(AsyncPlaybackControl, GivesUpWhenTheDeviceVanishes) {
  auto device = std::make_shared<sound::TestDevice>(std::make_shared<sound::SilentDevice>());
  // Must come before the control opens anything, so that playback uses this device.
  sound::SetDefaultPcmDevice(device);
  Events events;
  auto listener = zenmo::Make<ErrorListener>();
  AsyncPlaybackControl control(&events);
  control.SetErrorListener(listener);
  control.Open(RequestForTone());
  control.Play();
  // The device may fail only after this, so that the error meets running playback and not the
  // open.
  events.TakeUpTo("playing");
  device->error = sound::kDeviceLost;
  EXPECT_TRUE(listener->failed.TimedWait(base::TimeDelta::FromSeconds(10)));
  control.Stop();
  // A lost device must not pass for the normal end of the tone.
  EXPECT_THAT(events.TakeUpTo("stopped"), testing::Not(testing::Contains("ended")));
  // The default device outlasts this test; later ones must not get the failing one.
  sound::SetDefaultPcmDevice(nullptr);
}

TEST(AsyncPlaybackControl, TellsTheListenerOfAFailedOpen) {
  Events events;
  auto listener = zenmo::Make<ErrorListener>();
  AsyncPlaybackControl control(&events);
  control.SetErrorListener(listener);
  OpenRequest missing;
  missing.path = L"/missing";
  control.Open(missing);
  EXPECT_THAT(events.TakeUpTo("stopped"), ElementsAre("opening", "stopped"));
  // Read after "stopped" has come, so the listener has to be told of the failure before that
  // state; otherwise this would still be S_OK.
  EXPECT_TRUE(FAILED(listener->open_failure));
  control.Play();  // nothing is open
  control.Stop();
  // Play must leave no trace here, while Stop is answered even with nothing open.
  EXPECT_THAT(events.TakeUpTo("stopped"), ElementsAre("stopped"));
}

}  // namespace
}  // namespace playcore
