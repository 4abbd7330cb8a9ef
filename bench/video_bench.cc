// Playing 1920 x 1080 at 30 pictures a second in a window of 1280 x 720: the processor
// time against that of ffmpeg decoding and scaling it to RGB on one thread, how many
// pictures are shown and how late, and how the memory grows.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <algorithm>

#include "bench/measures.h"
#include "platform/base/encodings.h"
#include "platform/base/waitable_event.h"
#include "platform/shared/include/off_screen.h"
#include "platform/video/video_renderers.h"
#include "playcore/engine/control/async_playback_control.h"
#include "playcore/engine/devices/output_device_config.h"
#include "playcore/include/core_player.h"

namespace {

using namespace bench;

constexpr int kRate = 30;
// 240 pictures, or 8 seconds.
constexpr int kPictures = 8 * kRate;

double Now() { return (base::TimeTicks::Now() - base::TimeTicks()).InSecondsF(); }

struct Clip {
  Clip() {
    // The initializer of path runs before this body, although it stands below it.
    RunFfmpeg("-f lavfi -i testsrc2=s=1920x1080:r=30 -frames " + std::to_string(kPictures) +
              " -pix_fmt yuv420p -c:v libx264 -preset veryfast " + path);
  }
  const std::string path = ScratchPath("clip.mp4");
};

class Host : public playcore::PlaybackEvents, public zenmo::Implements<IVideoWindowProvider> {
 public:
  Host() { WatchWindowPicture(window_, &OnChange, this); }
  ~Host() override { DestroyWindow(window_); }

  HWND GetVideoWindow() override { return window_; }
  void OnPlaybackState(intptr_t, playcore::PlaybackState state) override {
    if (state == playcore::PlaybackState::kPlaying) playing_ = true;
    if (state == playcore::PlaybackState::kEnded) ended.Signal();
  }
  void OnPlaybackNotification(intptr_t, playcore::PlaybackNotification what,
                              int64_t time) override {
    if (what != playcore::PlaybackNotification::kPosition || time <= 0) return;
    // A report that comes late puts the zero too late, so the earliest estimate is kept. Position
    // 1 s reported at 101.02 gives 100.02, and position 2 s at 102.00 gives 100.00, which stays.
    zero = std::min<double>(zero, Now() - static_cast<double>(time) / kUnitsPerSecond);
    // Overwritten until the position reaches 2 seconds, so the growth leaves out what opening and
    // the first pictures take.
    if (time < 2 * kUnitsPerSecond) early_memory = ResidentMegabytes();
    late_memory = ResidentMegabytes();
  }
  void OnVolumeLevel(int) override {}

  base::WaitableEvent ended{false, false};
  std::atomic<double> zero{1e18};  // when the position was 0
  double early_memory = 0;
  double late_memory = 0;
  std::vector<double> changes;  // when the window changed, while it played

 private:
  static void OnChange(void* context) {
    auto* self = static_cast<Host*>(context);
    // playing_ is never cleared, so changes after the end are noted too, and PlayVideo has to cut
    // them off.
    if (self->playing_) self->changes.push_back(Now());
  }

  std::atomic<bool> playing_{false};
  const HWND window_ = CreateWindowW(nullptr, nullptr, 0, 0, 1280, 720, nullptr);
};

void PlayVideo(benchmark::State& state, const CLSID& renderer, int kind) {
  // Made on the first call and shared by the later ones, before the processor time is first read.
  static const Clip clip;
  playcore::OutputDeviceConfig::GetInstance()->set_video_output({renderer, kind});
  Host host;
  const playcore::VideoWindowSource source(&host);
  double seconds = -ProcessorSeconds(RUSAGE_SELF);
  for (auto _ : state) {
    // Destroyed at the end of each turn, so host outlives it, no change comes from it while the
    // list is read, and closing is part of the measured time.
    playcore::AsyncPlaybackControl control(&host);
    playcore::OpenRequest request;
    request.path = base::UTF8ToWide(clip.path);
    control.Open(request);
    control.Play();
    host.ended.Wait();
  }
  seconds += ProcessorSeconds(RUSAGE_SELF);

  // At the end the window is cleared; before that the presenter paints black, or a
  // renderer's own window goes.
  host.changes.resize(host.changes.size() - (kind == 0 ? 2 : 1));
  double latest = 0;
  for (int i = 0; i < std::ssize(host.changes); ++i) {
    // Picture i is due i / 30 seconds after the zero: number 60 at 2 seconds, so a change at 2.015
    // is 15 ms late. Early pictures leave the 0 as it is. After a dropped picture the later ones
    // move up one index, and each seems 33 ms later than it is.
    latest = std::max(latest, host.changes[i] - host.zero - static_cast<double>(i) / kRate);
  }
  // 238 changes left of 240 pictures give 2 missing.
  state.counters["missing"] = kPictures - static_cast<double>(host.changes.size());
  state.counters["latest_ms"] = latest * 1000;
  state.counters["growth_MB"] = host.late_memory - host.early_memory;
  state.counters["times_ffmpeg"] = seconds / ProcessorSecondsOf([&] {
                                     RunFfmpeg("-threads 1 -filter_threads 1 -i " + clip.path +
                                               " -vf scale=1280:720 -pix_fmt bgr0 -f null -");
                                   });
}
BENCHMARK_CAPTURE(PlayVideo, presenter, CLSID_EnhancedVideoRenderer, 0)->Iterations(1);
BENCHMARK_CAPTURE(PlayVideo, vmr7_windowed, CLSID_VideoMixingRenderer, 0)->Iterations(1);
BENCHMARK_CAPTURE(PlayVideo, vmr9_renderless, CLSID_VideoMixingRenderer9, 2)->Iterations(1);

}  // namespace

BENCHMARK_MAIN();
