// What it takes to play an opened file: the time from Play until the device has
// the first sample, and the share of one core while it plays.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <algorithm>

#include "host/descriptor_stream.h"
#include "host/tune.h"
#include "platform/base/waitable_event.h"
#include "platform/sound/silent_device.h"
#include "playcore/engine/async_playback_control.h"

namespace {

class WaitingForEvents : public playcore::PlaybackEvents {
 public:
  void OnPlaybackState(intptr_t, playcore::PlaybackState state) override {
    if (state == playcore::PlaybackState::kOpened) opened.Signal();
    if (state == playcore::PlaybackState::kEnded) ended.Signal();
  }
  void OnPlaybackNotification(intptr_t, playcore::PlaybackNotification, int64_t) override {}
  void OnVolumeLevel(int) override {}

  base::WaitableEvent opened{false, false};
  base::WaitableEvent ended{false, false};
};

// Silence that tells when sound reaches it.
class ListeningDevice : public sound::PcmDevice {
 public:
  std::wstring name() const override { return L"Listener"; }
  std::unique_ptr<sound::PcmOutput> Open(const sound::PcmFormat& format, HRESULT*) override {
    return std::make_unique<Output>(format, &first_sample);
  }
  base::WaitableEvent first_sample{false, false};

 private:
  class Output : public sound::SilentOutput {
   public:
    Output(const sound::PcmFormat& format, base::WaitableEvent* first_sample)
        : SilentOutput(format), first_sample_(first_sample) {}
    HRESULT Play(const void* data, int frames) override {
      if (first_sample_) std::exchange(first_sample_, nullptr)->Signal();
      return SilentOutput::Play(data, frames);
    }

   private:
    base::WaitableEvent* first_sample_;
  };
};

void OpenTune(int times, playcore::AsyncPlaybackControl* control, WaitingForEvents* events) {
  playcore::OpenRequest request;
  request.stream = zenmo::Make<DescriptorStream>(MakeTune(times));
  control->Stop();
  control->Open(request);
  events->opened.Wait();
}

void PlayToFirstSample(benchmark::State& state) {
  auto device = std::make_shared<ListeningDevice>();
  sound::SetDefaultPcmDevice(device);
  WaitingForEvents events;
  playcore::AsyncPlaybackControl control(&events);
  double longest = 0;
  for (auto _ : state) {
    OpenTune(1, &control, &events);
    const base::TimeTicks start = base::TimeTicks::Now();
    control.Play();
    device->first_sample.Wait();
    const double seconds = (base::TimeTicks::Now() - start).InSecondsF();
    state.SetIterationTime(seconds);
    longest = std::max(longest, seconds);
  }
  state.counters["longest_ms"] = longest * 1000;
}
BENCHMARK(PlayToFirstSample)->UseManualTime()->Iterations(50)->Unit(benchmark::kMillisecond);

double ProcessorSeconds() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  auto seconds = [](const timeval& time) {
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
  };
  return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

void PlayStereo(benchmark::State& state) {
  sound::SetDefaultPcmDevice(std::make_shared<sound::SilentDevice>());
  WaitingForEvents events;
  playcore::AsyncPlaybackControl control(&events);
  double processor = 0, played = 0;
  for (auto _ : state) {
    OpenTune(6, &control, &events);  // longer than what is read ahead
    const base::TimeTicks start = base::TimeTicks::Now();
    processor -= ProcessorSeconds();
    control.Play();
    events.ended.Wait();
    processor += ProcessorSeconds();
    played += (base::TimeTicks::Now() - start).InSecondsF();
  }
  state.counters["percent_of_a_core"] = 100 * processor / played;
}
BENCHMARK(PlayStereo)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
