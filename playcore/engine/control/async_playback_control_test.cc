/*
 * Plays generated media through the real engine and checks the order of what it tells. Events
 * turns states, volumes and errors into strings, and TakeUpTo waits for one of them and empties
 * the list, so each check sees only what came since the last. Some fixtures control how much of a
 * download has arrived, others make the sound device vanish and return. A first Play usually gives
 * "playing" twice: for the command, and when the position begins to move. The default device
 * belongs to the process, so tests that change it set it back to null.
 */
#include "playcore/engine/control/async_playback_control.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "platform/base/encodings.h"
#include "platform/base/waitable_event.h"
#include "platform/sound/alsa/alsa_device.h"
#include "platform/sound/silent_device.h"
#include "platform/sound/testing/memory_device.h"
#include "platform/sound/testing/test_device.h"
#include "playcore/common/media_error_reporter.h"
#include "playcore/include/player_settings.h"
#include "playcore/sources/network/testing/host_download.h"
#include "playcore/sources/network/testing/short_limits.h"
#include "tests/support/media.h"
#include "tests/support/servers/nginx.h"
#include "tests/support/servers/pipewire.h"
#include "tests/support/servers/scripted_server.h"
#include "tests/support/waiting.h"

namespace playcore {
namespace {

using testing::ElementsAre;

// Notes down states, volumes and general errors.
class Events : public PlaybackEvents {
 public:
  void Note(std::string event) {
    std::lock_guard hold(mutex_);
    events_.push_back(std::move(event));
    changed_.notify_all();
  }

  // All events up to this one, which has ten seconds to come.
  std::vector<std::string> TakeUpTo(const std::string& last) {
    std::unique_lock hold(mutex_);
    // Looks through the whole list, so an event that came before the call counts, too. After ten
    // seconds in vain the list is returned as it is, and the caller's check has to notice.
    auto has_come = [&] { return std::ranges::find(events_, last) != events_.end(); };
    changed_.wait_for(hold, std::chrono::seconds(10), has_come);
    // Leaves an empty list behind. Events that followed the awaited one before the lock was
    // regained are handed out with it.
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
  void OnPlaybackNotification(intptr_t, PlaybackNotification notification, int64_t value) override {
    if (notification == PlaybackNotification::kSystemVolume)
      Note("system " + std::to_string(value));
    bool waits = notification == PlaybackNotification::kBufferingPercent;
    // The flag is touched only by a buffering percentage, since && stops before the exchange for
    // other notifications. Only the first wait of each Events object is noted.
    if (waits && !std::exchange(noted_waiting_, true)) Note("waiting");
  }
  void OnVolumeLevel(int level) override { Note("volume " + std::to_string(level)); }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<std::string> events_;
  bool noted_waiting_ = false;  // it is told ten times a second
  // Declared after the mutex and the list, which the callback uses, so both exist before the first
  // error can come in.
  const MediaErrorReporter::ErrorSignal::Connection errors_ =
      MediaErrorReporter::GetInstance()->Connect(
          [this](intptr_t, int type, uint32_t value1, int value2) {
            // Unrecognized media are reported under another type and leave no trace in the list.
            if (type != kGeneralError) return;
            Note("error " + std::to_string(value1) + " " + std::to_string(value2));
          });
};

OpenRequest RequestForTone() {
  OpenRequest request;
  request.path = base::UTF8ToWide(
      test::MakeMedia("tone.wav", "-f lavfi -i sine=440:r=44100:d=1 -c:a pcm_s16le"));
  return request;
}

TEST(AsyncPlaybackControl, SplitsTheVolumeBetweenRendererAndAmplifier) {
  Events events;
  AsyncPlaybackControl control(&events);
  control.SetVolume(150);
  control.SetMute(true);
  control.SetVolume(80);
  control.SetMute(false);
  // Four calls give three events: the 80 set during the mute is told only when the mute ends.
  EXPECT_THAT(events.TakeUpTo("volume 80"), ElementsAre("volume 150", "volume 0", "volume 80"));
}

// Of a download of three seconds only half a second has come at first.
class SlowDownload : public testing::Test {
 protected:
  SlowDownload() {
    OpenRequest request;
    // The function says how many bytes have arrived. The engine may ask from its own threads while
    // the test changes the number, hence the atomic.
    request.peer_stream =
        zenmo::Make<test::HostDownload>(song_, [this] { return arrived_.load(); });
    control_.Open(request);
  }

  const std::string song_ = test::ReadFile(
      test::MakeMedia("three_seconds.wav", "-f lavfi -i sine=440:r=44100:d=3 -c:a pcm_s16le"));
  // A sixth of a file of three seconds is half a second of sound.
  std::atomic<int64_t> arrived_{std::ssize(song_) / 6};
  Events events_;
  // Declared last and so destroyed first: its thread is over before the song, the count and the
  // events go.
  AsyncPlaybackControl control_{&events_};
};

TEST_F(SlowDownload, IsWaitedFor) {
  // The wait begins without a Play, as the opened graph is paused but reads ahead.
  EXPECT_THAT(events_.TakeUpTo("waiting"), ElementsAre("opening", "opened", "waiting"));
  control_.Play();
  control_.Pause();
  // Both are told at once although no data has come. The timer doesn't run during the wait, so
  // there is no second "playing".
  EXPECT_THAT(events_.TakeUpTo("paused"), ElementsAre("playing", "paused"));
  // All the rest arrives while the player is paused, so the end of the wait is told as "buffering
  // done" and nothing starts to play.
  arrived_ = std::ssize(song_);
  EXPECT_THAT(events_.TakeUpTo("buffering done"), ElementsAre("buffering done"));
  control_.Play();
  // Looks at the last event only, as the number of "playing" before it doesn't matter here.
  EXPECT_EQ(events_.TakeUpTo("ended").back(), "ended");
}

TEST_F(SlowDownload, PlaysNothingAfterAStop) {
  events_.TakeUpTo("waiting");
  control_.Stop();
  events_.TakeUpTo("stopped");
  // With the graph gone, neither command succeeds and neither tells a state. The one event left is
  // that of the second Stop.
  control_.Play();
  control_.Pause();
  control_.Stop();
  EXPECT_THAT(events_.TakeUpTo("stopped"), ElementsAre("stopped"));
}

class ErrorListener : public zenmo::Implements<IMediaErrorEventSink> {
 public:
  explicit ErrorListener(Events* events) : events_(events) {}

  void OnOpenFailure(intptr_t, HRESULT) override { events_->Note("open failure"); }
  void OnPlaybackFailure(intptr_t, LONG, intptr_t, intptr_t) override {
    // Each failed attempt counts, but only the first is noted, or the retries would flood the
    // list. Setting the count to 0 lets the next failure be noted again.
    if (++failures == 1) events_->Note("failure");
  }
  void OnRecoveryStarted(intptr_t) override { events_->Note("recovery started"); }
  void OnRecoverySlow(intptr_t) override { events_->Note("recovery slow"); }

  std::atomic<int> failures{0};

 private:
  Events* const events_;
};

// Signals when an output is opened and when one plays the gap of a pause, so a test can wait for
// what happens at the device instead of sleeping. Both events reset themselves once a wait has
// been answered.
class SignallingDevice : public sound::PcmDevice {
 public:
  std::wstring name() const override { return L"Silence"; }
  std::unique_ptr<sound::PcmOutput> Open(const sound::PcmFormat& format, HRESULT*) override {
    opened.Signal();
    return std::make_unique<Output>(format, &paused);
  }
  base::WaitableEvent opened{false, false};
  base::WaitableEvent paused{false, false};

 private:
  class Output : public sound::SilentOutput {
   public:
    Output(const sound::PcmFormat& format, base::WaitableEvent* paused)
        : SilentOutput(format), paused_(paused) {}
    HRESULT PlayGap(int frames, Gap gap) override {
      // Other gaps are played without a signal, so a mere lack of data isn't taken for a pause.
      if (gap == Gap::kPause) paused_->Signal();
      return SilentOutput::PlayGap(frames, gap);
    }

   private:
    base::WaitableEvent* const paused_;
  };
};

// Plays a second of sound on a device that may vanish.
class LostDeviceTest : public testing::Test {
 protected:
  LostDeviceTest() {
    sound::SetDefaultPcmDevice(device_);
    control_.SetErrorListener(listener_);
    // Lowered from 5 s, so that "recovery slow" comes soon after a loss.
    control_.set_slow_recovery(base::TimeDelta::FromMilliseconds(100));
    control_.Open(RequestForTone());
    control_.Play();
    events_.TakeUpTo("playing");
    // Uses up the notice of the first movement. A "playing" that comes later in a test has another
    // cause.
    events_.TakeUpTo("playing");  // the sound moves
  }
  // The retry limit and the default device are shared by the whole process and would carry over
  // into other tests.
  ~LostDeviceTest() override {
    PlayerSettings::GetInstance()->SetRetryLimit(-1);
    sound::SetDefaultPcmDevice(nullptr);
  }

  // The 1 is the last argument with which GiveUp reports; the report of a song cut short ends in
  // 0.
  const std::string kGivenUp = "error " + std::to_string(EC_SNDDEV_OUT_ERROR) + " 1";

  const std::shared_ptr<SignallingDevice> silence_ = std::make_shared<SignallingDevice>();
  const std::shared_ptr<sound::TestDevice> device_ = std::make_shared<sound::TestDevice>(silence_);
  Events events_;
  const scoped_refptr<ErrorListener> listener_ = zenmo::Make<ErrorListener>(&events_);
  AsyncPlaybackControl control_{&events_};
};

TEST_F(LostDeviceTest, PlaysOnWhenTheDeviceIsBack) {
  device_->error = sound::kDeviceLost;
  EXPECT_THAT(events_.TakeUpTo("recovery slow"),
              ElementsAre("failure", "recovery started", "recovery slow"));
  while (listener_->failures < 5) std::this_thread::yield();  // it tries on
  device_->error = S_OK;
  // The recovery itself tells no state: the progress timer ran on through the loss, so
  // RecoverSound has nothing to make up for.
  EXPECT_THAT(events_.TakeUpTo("ended"), ElementsAre("ended"));
}

TEST(AsyncPlaybackControl, GoesOnWhereALostDeviceHasLeftOff) {
  sound::MemoryDevice memory;
  // The inner pointer shares an empty owner: it points to the device on the stack and never
  // deletes it.
  const auto device = std::make_shared<sound::TestDevice>(
      std::shared_ptr<sound::PcmDevice>(std::shared_ptr<void>(), &memory));
  sound::SetDefaultPcmDevice(device);
  {
    // The scope ends the engine before the default device is taken away and before memory goes.
    Events events;
    AsyncPlaybackControl control(&events);
    OpenRequest request;
    // The level rises by a quarter of full scale each second, so a sample tells its own time in
    // the song.
    request.path = base::UTF8ToWide(
        test::MakeMedia("ramp.wav", "-f lavfi -i 'aevalsrc=t/4|t/4:s=44100:d=3' -c:a pcm_s16le"));
    control.Open(request);
    control.Play();
    // Bytes per second: two channels of 16 bits make 4 bytes a frame, at 44100 frames.
    constexpr size_t kSecond = 4 * 44100;
    memory.WaitForMore(kSecond * 3 / 2);
    device->error = sound::kDeviceLost;
    std::this_thread::sleep_for(std::chrono::milliseconds(500));  // many attempts
    // Drops what was played before the loss, so the first sample kept is the first one after the
    // return.
    memory.Forget();
    device->error = S_OK;
    memory.WaitForMore(kSecond / 10);
    int16_t first;
    memory.played().copy(reinterpret_cast<char*>(&first), sizeof(first));
    // A sample of 12288 gives 12288 * 4 / 32768 = 1.5 s. Had the song run on through the 0.5 s of
    // loss, it would be near 2.0 s and outside the tolerance.
    EXPECT_NEAR(first * 4 / 32768.0, 1.5, 0.4);  // seconds
    events.TakeUpTo("ended");
  }
  sound::SetDefaultPcmDevice(nullptr);
}

TEST(AsyncPlaybackControl, GoesOnAtItsPlaceWhenTheSoundServerIsRestarted) {
  SKIP_WITHOUT_PIPEWIRE();
  test::PipeWire server;
  sound::SetDefaultPcmDevice(sound::NewAlsaDevice(server.Device(test::PipeWire::kStereo), L""));
  // Both channels tell the time.
  constexpr double kLevelsPerSecond = 32768 / 12.0;
  const auto seconds_heard = [&] {
    std::vector<double> seconds;
    for (const int16_t sample : server.Heard(test::PipeWire::kStereo)) {
      // Levels up to 100 are taken for silence, which also leaves out the first 0.04 s of the
      // ramp.
      if (sample > 100) seconds.push_back(sample / kLevelsPerSecond);
    }
    return seconds;
  };
  {
    Events events;
    AsyncPlaybackControl control(&events);
    OpenRequest request;
    request.path = base::UTF8ToWide(test::MakeMedia(
        "long_ramp.wav", "-f lavfi -i 'aevalsrc=t/12|t/12:s=48000:d=10' -c:a pcm_s16le"));
    control.Open(request);
    control.Play();
    std::vector<double> heard;
    // True once the latest sound heard lies beyond the given second. What was heard stays in heard
    // for the checks after the wait.
    const auto hears = [&](double from) {
      heard = seconds_heard();
      return !heard.empty() && heard.back() > from;
    };
    ASSERT_TRUE(test::Eventually([&] { return hears(3); }));
    // clock() counts the processor time of the whole process, not the time that passes. A recovery
    // that spins instead of pausing between attempts would show up in it.
    const clock_t work = clock();
    server.Stop();
    server.Start();
    const base::TimeTicks start = base::TimeTicks::Now();
    // Kept now, because the next call of hears overwrites the list.
    const double stopped_at = heard.back();
    ASSERT_TRUE(test::Eventually([&] { return hears(0); }));
    const double silence = (base::TimeTicks::Now() - start).InSecondsF();
    const double busy = static_cast<double>(clock() - work) / CLOCKS_PER_SEC;
    RecordProperty("seconds",
                   std::to_string(silence) + " of silence, " + std::to_string(busy) + " of work");
#ifdef ZENMO_SANITIZED
    constexpr double kMostLost = 3;  // a sanitizer hardly keeps up with the server
#else
    constexpr double kMostLost = 0.7;
    EXPECT_LT(silence, 2);
    EXPECT_LT(busy, 0.5);
#endif
    // The song may neither start again nor skip far ahead: its first sound after the restart has
    // to lie close to the last one before it.
    EXPECT_NEAR(heard.front(), stopped_at, kMostLost);
  }
  sound::SetDefaultPcmDevice(nullptr);
}

TEST_F(LostDeviceTest, SeldomTriesADeviceThatStaysAway) {
  device_->error = sound::kDeviceLost;
  events_.TakeUpTo("failure");
  const auto wait_for_more = [this](int attempts) {
    // Counted from the present number, as attempts have been made before. The loop yields instead
    // of sleeping, so the time measured below isn't rounded up by a sleep.
    const int end = listener_->failures + attempts;
    while (listener_->failures < end) std::this_thread::yield();
  };
  const base::TimeTicks lost = base::TimeTicks::Now();
  while (base::TimeTicks::Now() - lost < base::TimeDelta::FromSeconds(1)) wait_for_more(1);
  // The clock starts only after a second of loss and right after an attempt. Four more must then
  // take over 0.3 s, at least 75 ms each on average.
  const base::TimeTicks start = base::TimeTicks::Now();
  wait_for_more(4);
  EXPECT_GT((base::TimeTicks::Now() - start).InSecondsF(), 0.3);
}

TEST_F(LostDeviceTest, StaysPausedWhenTheDeviceIsBack) {
  control_.Pause();
  // Waits until the pause has reached the output, so the device is lost in a pause and not while
  // it still plays.
  silence_->paused.Wait();
  device_->error = sound::kDeviceLost;
  events_.TakeUpTo("recovery slow");
  // Clears a signal left over from before the loss. The next wait can then be answered only by a
  // gap played after it, which shows that the new output starts out paused.
  silence_->paused.Reset();
  device_->error = S_OK;
  silence_->paused.Wait();
  control_.Play();
  EXPECT_THAT(events_.TakeUpTo("ended"), testing::Contains("playing"));
}

TEST_F(LostDeviceTest, TellsThatItPlaysWhenThatHadToWaitForTheDevice) {
  device_->error = sound::kDeviceLost;
  events_.TakeUpTo("recovery slow");
  // Stops the progress timer. The Play that follows can't run the graph without a device, so it
  // tells nothing, and RecoverSound has to do it later.
  control_.Pause();
  events_.TakeUpTo("paused");
  control_.Play();
  // Two more failures give Play time to be carried out while the device is still away.
  const int before = listener_->failures;
  while (listener_->failures < before + 2) std::this_thread::yield();
  device_->error = S_OK;
  // Just one "playing", from the recovery; that of the first movement was used up by the fixture.
  EXPECT_THAT(events_.TakeUpTo("ended"), ElementsAre("playing", "ended"));
}

TEST_F(LostDeviceTest, GivesUpWithTheLastFailureThatIsAllowed) {
  PlayerSettings::GetInstance()->SetRetryLimit(2);
  // The fixture's own open has signalled this already. Cleared, it tells of the reopening after
  // the loss.
  silence_->opened.Reset();
  device_->error = sound::kDeviceLost;
  events_.TakeUpTo("recovery slow");
  device_->error = S_OK;
  silence_->opened.Wait();
  // Lets the listener note the first failure of the second loss, too.
  listener_->failures = 0;
  device_->error = sound::kDeviceLost;
  // The recovery that worked has not renewed the allowance: the second loss gives up with its
  // first failure, and no "recovery started" comes.
  EXPECT_THAT(events_.TakeUpTo("failure"), ElementsAre(kGivenUp, "failure"));
  control_.Stop();
  // Giving up told no state, so a Stop after it is still answered.
  EXPECT_THAT(events_.TakeUpTo("stopped"), ElementsAre("stopped"));
}

TEST_F(LostDeviceTest, AStopEndsTheRecoveryWithAnError) {
  device_->error = sound::kDeviceLost;
  events_.TakeUpTo("recovery slow");
  control_.Stop();
  // GiveUp adds an error but no second "stopped".
  EXPECT_THAT(events_.TakeUpTo(kGivenUp), ElementsAre("stopped", kGivenUp));
}

TEST(AsyncPlaybackControl, MayGoWhileTheSoundOfADownloadFadesOut) {
  const std::string song = test::ReadFile(
      test::MakeMedia("long_tone.wav", "-f lavfi -i sine=440:r=44100:d=30 -c:a pcm_s16le"));
  // Two thirds of the 30 s ever arrive, so the download is still incomplete when the player goes.
  const auto download =
      zenmo::Make<test::HostDownload>(song, [&] { return std::ssize(song) * 2 / 3; });
  Events events;
  {
    AsyncPlaybackControl control(&events);
    OpenRequest request;
    request.peer_stream = download.get();
    control.SetFadingDuration(600, 1500);  // long enough for another read
    control.EnableAudioFading(true);
    control.Open(request);
    control.Play();
    events.TakeUpTo("playing");
    events.TakeUpTo("playing");  // the sound moves
    control.SetVolume(100);      // and has all its volume to lose
    control.Stop();
    events.TakeUpTo("stopped");
  }
  // AddRef returns the new count: one reference is the test's own, the other is this one. A larger
  // number would mean that something of the player still holds the download.
  EXPECT_EQ(download->AddRef(), 2u);
  download->Release();
}

TEST(AsyncPlaybackControl, AsksAHostNothingWhileItOpensItsDownload) {
  struct Download : test::HostDownload {
    using HostDownload::HostDownload;
    int64_t GetSize() override {
      // Counts only questions from the thread that made the download, which is also the one that
      // calls Open. The engine's thread may ask as it likes. The plain int is enough, as a single
      // thread changes it.
      if (std::this_thread::get_id() == opening) ++questions;
      return HostDownload::GetSize();
    }
    const std::thread::id opening = std::this_thread::get_id();
    int questions = 0;
  };
  // All 7 bytes of the text are there at once, so the open fails for what they hold and not for
  // want of data.
  const auto download = zenmo::Make<Download>("no song", [] { return 7; });
  Events events;
  AsyncPlaybackControl control(&events);
  OpenRequest request;
  request.peer_stream = download.get();
  control.Open(request);
  events.TakeUpTo("stopped");
  EXPECT_EQ(download->questions, 0);
}

TEST(AsyncPlaybackControl, SeeksWhenTheSongEndsBeforeItHasFadedOut) {
  Events events;
  AsyncPlaybackControl control(&events);
  // The fade-out of 2 s is longer than the tone of 1 s, so the song ends while the seek still
  // waits for the fade.
  control.SetFadingDuration(600, 2000);
  control.EnableAudioFading(true);
  control.Open(RequestForTone());
  control.Play();
  events.TakeUpTo("playing");
  events.TakeUpTo("playing");  // the sound moves
  control.SetVolume(100);      // and has all its volume to lose
  const base::TimeTicks start = base::TimeTicks::Now();
  control.Seek(0);
  events.TakeUpTo("ended");
  // A fade of 2 s and the tone of 1 s make about 3 s. Had the end of the song swallowed the seek,
  // "ended" would have come within about a second.
  EXPECT_GT((base::TimeTicks::Now() - start).InSecondsF(), 2.5);  // a fade, and the song again
}

TEST(AsyncPlaybackControl, TellsOfASeekToWhatADownloadDoesNotKeep) {
  for (const std::string name : {"far.wav", "far.mp3"}) {
    SCOPED_TRACE(name);
    const std::string song =
        test::ReadFile(test::MakeMedia(name, "-f lavfi -i anoisesrc=r=44100:d=100 -ac 2"));
    test::Nginx server;
    server.Put(name, song);
    // A quarter of a song of 100 s is about 25 s, which leaves the seek to 90 s far outside.
    const test::ShortLimits limits(std::ssize(song) / 4);
    Events events;
    AsyncPlaybackControl control(&events);
    OpenRequest request;
    request.path = base::UTF8ToWide(server.Url("/" + name));
    control.Open(request);
    control.Play();
    events.TakeUpTo("playing");
    control.Seek(90 * kUnitsPerSecond);
    const std::vector<std::string> told = events.TakeUpTo("ended");
    // This is the report of OnComplete for a song whose last read failed. The state is still
    // "ended", so only the error tells the listener's side that something was missed.
    EXPECT_THAT(told, testing::Contains("error " + std::to_string(uint32_t(E_FAIL)) + " 0"));
    EXPECT_EQ(told.back(), "ended");
  }
}

TEST(AsyncPlaybackControl, FailsAtOnceForADownloadWhoseIndexLiesTooFarAhead) {
  const std::string song = test::ReadFile(
      test::MakeMedia("index_at_end.m4a", "-f lavfi -i anoisesrc=r=44100:d=100 -ac 2"));
  // Stays signalled once it is set, so each connection that waits for it is let go, however many
  // there are.
  base::WaitableEvent over(true, false);
  test::ScriptedServer server([&](const test::HttpRequest&, test::TcpConnection& client) {
    // Promises the whole length but sends a tenth and then keeps the connection open. A reader
    // that waited for the index would hang, and "stopped" would not come within the ten seconds of
    // TakeUpTo.
    client.Send("HTTP/1.0 200 OK\r\nContent-Length: " + std::to_string(song.size()) + "\r\n\r\n" +
                song.substr(0, song.size() / 10));
    over.Wait();
    return test::ScriptedServer::kClose;
  });
  const test::ShortLimits limits(std::ssize(song) / 4);
  Events events;
  AsyncPlaybackControl control(&events);
  OpenRequest request;
  request.path = base::UTF8ToWide(server.Url());
  control.Open(request);
  EXPECT_THAT(events.TakeUpTo("stopped"),
              ElementsAre("opening", testing::StartsWith("error"), "stopped"));
  // Lets the handler return, which otherwise waits forever. It has to come before the server is
  // destroyed at the end of the test.
  over.Signal();
}

TEST(AsyncPlaybackControl, TellsTheListenerOfAFailedOpen) {
  Events events;
  AsyncPlaybackControl control(&events);
  control.SetErrorListener(zenmo::Make<ErrorListener>(&events));
  OpenRequest folder;
  folder.path = L"/";
  control.Open(folder);
  // The reporter is told before the listener, and the state comes last.
  EXPECT_THAT(events.TakeUpTo("stopped"),
              ElementsAre("opening", testing::StartsWith("error"), "open failure", "stopped"));
  control.Play();  // nothing is open
  control.Stop();
  // Play without a graph fails silently, so only the Stop is heard.
  EXPECT_THAT(events.TakeUpTo("stopped"), ElementsAre("stopped"));
}

TEST(AsyncPlaybackControl, ChangesTheSongOnADeviceThatServesOneStream) {
  auto device = std::make_shared<sound::TestDevice>(std::make_shared<sound::SilentDevice>());
  device->serves_one_stream = true;
  sound::SetDefaultPcmDevice(device);
  Events events;
  AsyncPlaybackControl control(&events);
  control.SetErrorListener(zenmo::Make<ErrorListener>(&events));
  const OpenRequest request = RequestForTone();
  control.Open(request);
  control.Play();
  events.TakeUpTo("playing");
  control.Open(request);
  control.Play();
  // The second open succeeds only if the first song's output has been given back by then. A
  // failure would bring an error or a "failure", and neither is in the list. Nor is "stopped", as
  // a later open replaces the song without telling a stop.
  EXPECT_THAT(events.TakeUpTo("ended"),
              testing::Each(testing::AnyOf("opening", "opened", "playing", "ended")));
  sound::SetDefaultPcmDevice(nullptr);
}

}  // namespace

// Stands in for a system that turns the renderer's volume, and tells of it.
class SystemVolumeTest : public testing::Test {
 protected:
  // The fixture stands outside the unnamed namespace, or the friend declaration of the engine
  // would not mean it. The access to private members is in this method because each TEST_F is a
  // class derived from the fixture, and friendship isn't inherited.
  void TurnTo(LONG attenuation, float session_volume) {
    // Posted, as the graph may be touched on the engine's thread alone.
    engine_.Post(FROM_HERE, [=, this] {
      scoped_refptr<IBaseFilter> renderer;
      engine_.control_.graph()->FindFilterByName(kAudioRenderer, renderer.Receive());
      zenmo::Query<IBasicAudio>(renderer)->put_Volume(attenuation);
      engine_.volume_notify_->OnSimpleVolumeChanged(session_volume, FALSE, nullptr);
    });
  }

  Events events_;
  AsyncPlaybackControl engine_{&events_};
};

TEST_F(SystemVolumeTest, BecomesThePlayersOwn) {
  engine_.SetVolume(70);
  engine_.Open(RequestForTone());
  events_.TakeUpTo("opened");
  // The attenuation is in hundredths of a decibel: -7.96 dB is a factor of 0.4, so the renderer
  // and the session agree on 40 percent.
  TurnTo(-796, 0.4f);
  // SystemVolumeTask calls SetVolume before it notifies, hence this order.
  EXPECT_THAT(events_.TakeUpTo("system 40"), ElementsAre("volume 40", "system 40"));
  EXPECT_EQ(engine_.volume(), 40);
}

}  // namespace playcore
