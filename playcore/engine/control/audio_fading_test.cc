/*
 * Tries AudioFading on filter graphs in which a test source feeds the DirectSound renderer. The
 * outcome is read from the graph's state, from the seeks that the source noted down and from the
 * level last given to the renderer. As a fade goes on in a thread of its own, the tests check
 * directly what an operation does within its call, and wait for what comes after the fade.
 */
#include "playcore/engine/control/audio_fading.h"

#include <gmock/gmock.h>

#include <chrono>

#include "platform/base/waitable_event.h"
#include "platform/graph/testing/test_source.h"
#include "platform/sound/renderers/audio_renderers.h"
#include "playcore/engine/control/fade_levels.h"
#include "tests/support/waiting.h"

namespace playcore {
namespace {

using testing::ElementsAre;

// Six decibels below full volume.
constexpr LONG kUserVolume = -600;
constexpr auto kStopped = FilterState::kStopped;
constexpr auto kPaused = FilterState::kPaused;
constexpr auto kRunning = FilterState::kRunning;

// Notes down the seconds to which it was sent. A test may hold up its stop, as a disk does
// that doesn't answer.
class SeekingSource : public TestSource {
 public:
  SeekingSource(int seconds, std::shared_ptr<base::WaitableEvent> gone)
      : TestSource(int64_t{seconds} * kRate), gone_(std::move(gone)) {}
  // Signals when the last reference is dropped, the graph's included. The event is shared because
  // it has to outlive the source.
  ~SeekingSource() override { gone_->Signal(); }

  HRESULT Stop() override {
    // Signalled before the wait, so that a test can tell when the fade's thread is held up in
    // here.
    stopping.Signal();
    may_stop.Wait();
    return TestSource::Stop();
  }
  HRESULT SetPositions(LONGLONG* current, DWORD flags, LONGLONG* stop, DWORD stop_flags) override {
    // A seek may come from the fade's thread while the test reads the list.
    std::lock_guard hold(mutex_);
    // Seek<2> passes 2 * kUnitsPerSecond, which is noted as 2.
    targets_.push_back(*current / kUnitsPerSecond);
    return TestSource::SetPositions(current, flags, stop, stop_flags);
  }
  std::vector<int64_t> targets() {
    std::lock_guard hold(mutex_);
    return targets_;
  }

  base::WaitableEvent stopping{true, false};
  // Starts out signalled, so a stop is held up only in a test that resets it.
  base::WaitableEvent may_stop{true, true};

 private:
  const std::shared_ptr<base::WaitableEvent> gone_;
  std::mutex mutex_;
  std::vector<int64_t> targets_;
};

// A graph that plays in silence, and its fades.
struct Playback {
  explicit Playback(int seconds = 60) : source(zenmo::Make<SeekingSource>(seconds, gone)) {
    scoped_refptr<IBaseFilter> renderer;
    CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph.ReceiveVoid());
    CoCreateInstance(CLSID_DSoundRender, nullptr, IBaseFilter::kIid, renderer.ReceiveVoid());
    graph->AddFilter(source.get(), L"source");
    graph->AddFilter(renderer.get(), L"renderer");
    scoped_refptr<IPin> input;
    renderer->FindPin(L"In", input.Receive());
    graph->ConnectDirect(source->GetPin(0), input.get(), nullptr);
    fading = AudioFading::Create(zenmo::Query<IBasicAudio>(renderer).get());
    // A fall takes ten times as long as a rise, about a second for its ten levels. That leaves
    // time to check the state right after an operation, before its fade has ended.
    fading->SetIntervals(10, 100);
    fading->SetVolume(kUserVolume);
  }

  void Play() {
    // Comes before Run, so that the first sound is already silent. In the middle of a fade it also
    // drops a waiting pause.
    fading->FadeIn();
    zenmo::Query<IMediaControl>(graph)->Run();
  }
  FilterState state() const {
    FilterState state;
    zenmo::Query<IMediaFilter>(graph)->GetState(&state);
    return state;
  }

  // Has to stand before source, whose construction already uses it.
  const std::shared_ptr<base::WaitableEvent> gone =
      std::make_shared<base::WaitableEvent>(true, false);
  scoped_refptr<SeekingSource> source;
  scoped_refptr<IFilterGraph> graph;
  // The last member, so it is destroyed first, and its thread ends while the test still holds the
  // graph and the source.
  std::unique_ptr<AudioFading> fading;
};

void Play(Playback* playback) { playback->Play(); }
void Pause(Playback* playback) { playback->fading->Pause(); }
void Stop(Playback* playback) { playback->fading->Stop(true); }
void StopAtOnce(Playback* playback) { playback->fading->Stop(false); }
// The same volume again: the call alone cuts the fade short, whatever the value.
void ChangeVolume(Playback* playback) { playback->fading->SetVolume(kUserVolume); }
template <int second>
void Seek(Playback* playback) {
  playback->fading->Seek(second * kUnitsPerSecond);
}

TEST(AudioFading, CarriesOutWhatTheSoundHasFadedFor) {
  using Targets = std::vector<int64_t>;
  // In {Pause, Seek<2>}, for example, Seek carries out the waiting pause, finds that the graph no
  // longer runs and seeks at once. So kPaused and {2} are there without any wait, and the level
  // stays wherever the fall had come to.
  const struct {
    const char* what;
    std::vector<void (*)(Playback*)> operations;
    FilterState state_at_once;
    Targets targets_at_once;
    FilterState state;
    Targets targets;
    std::optional<LONG> level;  // none where the fade is cut short
  } cases[] = {
      {"pause", {Pause}, kRunning, {}, kPaused, {}, kSilence},
      {"stop", {Stop}, kRunning, {}, kStopped, {}, kSilence},
      {"seek", {Seek<2>}, kRunning, {}, kRunning, {2}, kUserVolume},
      {"stop without a fade", {StopAtOnce}, kStopped, {}, kStopped, {}, kUserVolume},
      {"only the last of two seeks", {Seek<2>, Seek<3>}, kRunning, {}, kRunning, {3}, kUserVolume},
      {"no pause when it plays again", {Pause, Play}, kRunning, {}, kRunning, {}, kUserVolume},
      {"a seek before a pause", {Seek<2>, Pause}, kRunning, {2}, kPaused, {2}, kSilence},
      {"a pause before a seek", {Pause, Seek<2>}, kPaused, {2}, kPaused, {2}, {}},
      {"a pause at a change of the volume",
       {Pause, ChangeVolume},
       kPaused,
       {},
       kPaused,
       {},
       kUserVolume},
      {"a seek at a change of the volume",
       {Seek<2>, ChangeVolume},
       kRunning,
       {2},
       kRunning,
       {2},
       kUserVolume},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Playback playback;
    playback.Play();
    test::WaitUntil([&] { return playback.fading->level() == kUserVolume; });
    for (auto* operation : c.operations) operation(&playback);
    EXPECT_EQ(playback.state(), c.state_at_once);
    EXPECT_EQ(playback.source->targets(), c.targets_at_once);
    // Where a case names no level, level() is compared with itself and passes.
    EXPECT_TRUE(test::Eventually([&] {
      return playback.state() == c.state && playback.source->targets() == c.targets &&
             playback.fading->level() == c.level.value_or(playback.fading->level());
    }));
  }
}

TEST(AudioFading, ActsAtOnceWhileNothingIsHeard) {
  Playback playback;
  playback.fading->Seek(2 * kUnitsPerSecond);
  EXPECT_THAT(playback.source->targets(), ElementsAre(2));
  playback.fading->Pause();
  EXPECT_EQ(playback.state(), kPaused);
  // The graph is paused, so even a stop with a fade is done when the call returns.
  playback.fading->Stop(true);
  EXPECT_EQ(playback.state(), kStopped);
}

TEST(AudioFading, NeedsNoFadeAtTheEnd) {
  Playback playback(/*seconds=*/1);
  playback.Play();
  test::WaitUntil([&] { return playback.fading->level() == kUserVolume; });
  auto events = zenmo::Query<IMediaEventEx>(playback.graph);
  LONG code = 0;
  intptr_t param1, param2;
  const auto has_event = [&] { return SUCCEEDED(events->GetEvent(&code, &param1, &param2)); };
  EXPECT_TRUE(test::Eventually(has_event));
  EXPECT_EQ(code, EC_COMPLETE);
  playback.fading->Stop(true);
  // The graph still counts as running after EC_COMPLETE. Had Stop begun a fade, the state would be
  // kRunning here.
  EXPECT_EQ(playback.state(), kStopped);
}

TEST(AudioFading, LetsGoOfTheGraphWhenItHasFaded) {
  Playback playback;
  playback.Play();
  test::WaitUntil([&] { return playback.fading->level() == kUserVolume; });
  playback.fading->Stop(true);
  // From here on only the references held through the fade keep the graph and its source alive.
  playback.graph = nullptr;
  playback.source = nullptr;
  EXPECT_FALSE(playback.gone->IsSignaled());
  playback.gone->Wait();
  // Waited for, because has_stopped_ is set only after the references are released, which is what
  // signals gone.
  EXPECT_TRUE(test::Eventually([&] { return playback.fading->has_stopped(); }));
}

TEST(AudioFading, AGraphThatCannotStopHoldsUpNoOther) {
  Playback stuck, other;
  for (Playback* playback : {&stuck, &other}) {
    playback->Play();
    test::WaitUntil([&] { return playback->fading->level() == kUserVolume; });
  }
  stuck.source->may_stop.Reset();
  stuck.fading->Stop(true);
  stuck.source->stopping.Wait();
  other.fading->Pause();
  EXPECT_TRUE(test::Eventually([&] { return other.state() == kPaused; }));
  // This reads an atomic. level() or pending_seek() would wait here, since the stuck thread holds
  // the lock during its stop.
  EXPECT_FALSE(stuck.fading->has_stopped());
  // Lets the stuck thread go on, which has to end before its Playback can be destroyed.
  stuck.source->may_stop.Signal();
}

}  // namespace
}  // namespace playcore
