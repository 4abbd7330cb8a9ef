/*
 * Runs the loop's real thread against a clock that moves only by hand, so a test decides when a
 * frame falls due. Play writes a tone into the loop's buffer, the loop asks HandClock to wake it,
 * and SetTime does so. OnFrame then notes the strongest bin of each channel, and WaitForFrame
 * blocks the test until the frame with that index has come.
 */
#include "playcore/audio/spectrum/spectrum_loop.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <map>
#include <thread>

#include "common/unknown.h"
#include "playcore/audio/testing/test_tones.h"

namespace playcore {
namespace {

constexpr int kRate = 44100;

// Stands still until it is told the time.
class HandClock : public zenmo::Implements<IReferenceClock> {
 public:
  HRESULT GetTime(REFERENCE_TIME* out) override {
    std::lock_guard hold(mutex_);
    *out = now_;
    return S_OK;
  }
  HRESULT AdviseTime(REFERENCE_TIME base, REFERENCE_TIME stream, base::WaitableEvent* event,
                     intptr_t* cookie) override {
    std::lock_guard hold(mutex_);
    *cookie = ++last_cookie_;
    advices_[*cookie] = {base + stream, event};
    advised_.notify_all();
    // A time already reached is served here, before WaitForAdvice can see it. Tests therefore wait
    // only for times still ahead of the clock.
    Serve();
    return S_OK;
  }
  HRESULT Unadvise(intptr_t cookie) override {
    std::lock_guard hold(mutex_);
    // S_FALSE when the advice has been served, since Serve removes what it signals.
    return advices_.erase(cookie) ? S_OK : S_FALSE;
  }

  void SetTime(REFERENCE_TIME now) {
    std::lock_guard hold(mutex_);
    now_ = now;
    Serve();
  }
  // Until somebody waits for this very time.
  void WaitForAdvice(REFERENCE_TIME due) {
    std::unique_lock hold(mutex_);
    // The loop gives up a wait after 100 ms and asks again for the same time, so an advice missed
    // between two turns comes back.
    advised_.wait(hold, [&] {
      return std::any_of(advices_.begin(), advices_.end(),
                         [due](const auto& entry) { return entry.second.due == due; });
    });
  }

 private:
  struct Advice {
    REFERENCE_TIME due;
    base::WaitableEvent* event;
  };
  // Needs mutex_ held by the caller.
  void Serve() {
    std::erase_if(advices_, [this](const auto& entry) {
      if (entry.second.due > now_) return false;
      entry.second.event->Signal();
      return true;
    });
  }

  std::mutex mutex_;
  std::condition_variable advised_;
  REFERENCE_TIME now_ = 0;
  intptr_t last_cookie_ = 0;
  std::map<intptr_t, Advice> advices_;
};

// A copy of what a test needs, because the bands last only until the next Compute.
struct Shown {
  int channels;
  int bins;
  std::vector<int> peaks;  // of each channel
};

class SpectrumLoopTest : public testing::Test {
 protected:
  SpectrumLoopTest() {
    loop_.SetClock(clock_);
    loop_.SetEnabled(true);
  }

  // As the audio filter does: pieces with time stamps from 0 on.
  void Play(double frequency, int frames) {
    const std::vector<int16_t> tone = StereoTone(frequency, kRate, frames, 0.5);
    loop_.buffer()->Write(tone.data(), frames, 2, 16, kRate, 0);
  }

  void OnFrame(const float** bands, int channels, int bins) {
    EXPECT_FALSE(silent_);
    Shown shown{channels, bins, {}};
    for (int i = 0; i < channels; ++i) {
      shown.peaks.push_back(std::max_element(bands[i], bands[i] + bins) - bands[i]);
    }
    std::lock_guard hold(mutex_);
    shown_.push_back(shown);
    changed_.notify_all();
  }
  Shown WaitForFrame(size_t index) {
    std::unique_lock hold(mutex_);
    changed_.wait(hold, [&] { return shown_.size() > index; });
    return shown_[index];
  }
  size_t ShownCount() {
    std::lock_guard hold(mutex_);
    return shown_.size();
  }

  static constexpr REFERENCE_TIME FrameTime(int frame) {
    // The end of so many frames of 2048 samples: one frame gives 464,399 units, about 46 ms.
    return int64_t{2048} * frame * kUnitsPerSecond / kRate;
  }

  scoped_refptr<HandClock> clock_ = zenmo::Make<HandClock>();
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<Shown> shown_;
  std::atomic<bool> silent_{false};  // no frame is welcome
  // Declared after the members that OnFrame uses, so its thread is stopped before they are
  // destroyed.
  SpectrumLoop loop_;
  SpectrumLoop::Signal::Connection connection_ = loop_.signal().Connect(
      [this](const float** bands, int channels, int bins) { OnFrame(bands, channels, bins); });
};

TEST_F(SpectrumLoopTest, ShowsEachFrameWhenItsLastSampleIsHeard) {
  // Other than 0, to show that the due time is base plus stream time.
  constexpr REFERENCE_TIME kBase = 7'000'000;
  Play(1000, kRate);
  clock_->SetTime(kBase);
  loop_.Run(kBase);
  // One second holds 21 whole frames: 44,100 / 2048 is 21.5.
  for (int i = 0; i < 21; ++i) {
    clock_->WaitForAdvice(kBase + FrameTime(i + 1));
    EXPECT_EQ(ShownCount(), i);
    clock_->SetTime(kBase + FrameTime(i + 1));
    const Shown shown = WaitForFrame(i);
    EXPECT_EQ(shown.channels, 2);
    EXPECT_EQ(shown.bins, 1024);
    // A bin is 44,100 / 2048 Hz wide, about 21.5 Hz, so 1000 Hz lies at 46.4, nearest to bin 46.
    EXPECT_EQ(shown.peaks, (std::vector{46, 46}));
  }
}

TEST_F(SpectrumLoopTest, ShowsNothingWhilePausedAndGoesOnAfterwards) {
  Play(1000, 3 * 2048);
  loop_.Run(0);
  clock_->WaitForAdvice(FrameTime(1));
  silent_ = true;
  loop_.Pause();
  // All three frames fall due during the pause. None may be shown before Run, and none may be
  // lost.
  clock_->SetTime(FrameTime(3));
  silent_ = false;
  loop_.Run(0);
  WaitForFrame(2);
}

TEST_F(SpectrumLoopTest, StartsAnewAfterASeek) {
  Play(1000, kRate);
  // Five frames are due at once, while the sixth stays in the buffer for Reset to drop.
  clock_->SetTime(FrameTime(5));
  loop_.Run(0);
  WaitForFrame(4);

  loop_.Pause();
  loop_.Reset();
  Play(3000, kRate);
  constexpr REFERENCE_TIME kBase = 90'000'000;
  clock_->SetTime(kBase + FrameTime(1));
  loop_.Run(kBase);
  // Index 5 is the first frame after the seek. Its peak, 3000 Hz at 139.3 bins, shows that nothing
  // of the old tone is mixed in.
  const Shown shown = WaitForFrame(5);
  EXPECT_EQ(shown.peaks, (std::vector{139, 139}));
}

TEST_F(SpectrumLoopTest, FollowsTheFormat) {
  const struct {
    int channels, rate, bins;
  } cases[] = {{2, 8000, 128},   {1, 16000, 1024},  {2, 22050, 512},  {6, 48000, 1024},
               {1, 96000, 2048}, {2, 192000, 4096}, {2, 384000, 8192}};
  // 100 seconds ahead, so that a frame is due as soon as it is written.
  clock_->SetTime(1'000'000'000);
  loop_.Run(0);
  for (size_t i = 0; i < std::size(cases); ++i) {
    SCOPED_TRACE(cases[i].rate);
    const std::vector<int32_t> silence(cases[i].channels * cases[i].bins * 2);
    // Twice as many samples as bins make exactly one frame, so case i yields the frame with index
    // i.
    loop_.buffer()->Write(silence.data(), cases[i].bins * 2, cases[i].channels, 32, cases[i].rate,
                          0);
    const Shown shown = WaitForFrame(i);
    EXPECT_EQ(shown.channels, cases[i].channels);
    EXPECT_EQ(shown.bins, cases[i].bins);
  }
}

// An ASIO driver takes any count of channels, and drops those beyond its outputs.
TEST_F(SpectrumLoopTest, SurvivesAFormatWhoseSecondsDontFitAnInt) {
  // One sample for each of 4000 channels. A second of this takes 705,600,000 bytes, so four
  // seconds exceed an int.
  const std::vector<int32_t> frame(4000);
  loop_.buffer()->Write(frame.data(), 1, 4000, 32, kRate, 0);
  EXPECT_FALSE(loop_.buffer()->NextFrameTime());
}

// Frames come and go while a host switches the spectrum and a song is played.
TEST_F(SpectrumLoopTest, SurvivesSwitchingWhileSoundArrives) {
  clock_->SetTime(1'000'000'000);
  std::atomic<bool> stop{false};
  std::thread streaming([&] {
    const std::vector<int16_t> tone = StereoTone(1000, kRate, 1470, 0.5);
    for (int i = 0; !stop; ++i) {
      const int channels = i / 10 % 2 + 1;
      // The local reference keeps the buffer valid if the other thread disables the loop during
      // the write.
      if (const auto buffer = loop_.buffer()) {
        buffer->Write(tone.data(), 1470, channels, 16, kRate, 0);
      }
      if (i % 7 == 0) loop_.Reset();
      std::this_thread::sleep_for(std::chrono::microseconds(50));  // others want the locks, too
    }
  });
  for (int i = 0; i < 300; ++i) {
    loop_.SetEnabled(i % 2 == 0);
    loop_.Run(0);
    if (i % 5 == 0) loop_.Pause();
  }
  // The last round left the loop disabled.
  loop_.SetEnabled(true);
  loop_.Run(0);
  // Asks for one frame more than there are now, so the writer must go on until it has come.
  WaitForFrame(ShownCount());
  stop = true;
  streaming.join();
}

}  // namespace
}  // namespace playcore
