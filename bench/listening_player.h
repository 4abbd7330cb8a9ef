// A player whose first sample and processor time a benchmark measures.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <functional>
#include <utility>

#include "bench/measures.h"
#include "host/descriptor_stream.h"
#include "host/tune.h"
#include "platform/base/waitable_event.h"
#include "platform/sound/silent_device.h"
#include "playcore/engine/control/async_playback_control.h"

// Measures an asynchronous player from outside: how soon the device gets sound after Play, and how
// much processor time a whole song takes. The player's callbacks and the device's output set
// waitable events, on which the benchmark's thread blocks. Each round opens a fresh stream, waits
// for the open and only then plays. The device passed to MeasureFirstSample must already be the
// one that the player opens, or its wait never ends.
class WaitingForEvents : public playcore::PlaybackEvents {
 public:
  void OnPlaybackState(intptr_t, playcore::PlaybackState state) override {
    if (state == playcore::PlaybackState::kOpened) opened.Signal();
    if (state == playcore::PlaybackState::kEnded) ended.Signal();
  }
  void OnPlaybackNotification(intptr_t, playcore::PlaybackNotification, int64_t) override {}
  void OnVolumeLevel(int) override {}

  // Resets itself when a wait returns, so each round waits for its own open.
  base::WaitableEvent opened{false, false};
  base::WaitableEvent ended{false, false};
};

// Silence that tells when sound reaches it.
class ListeningDevice : public sound::PcmDevice {
 public:
  std::wstring name() const override { return L"Listener"; }
  std::unique_ptr<sound::PcmOutput> Open(const sound::PcmFormat& format, HRESULT* result) override {
    *result = S_OK;
    // The output keeps a pointer to the device's event, so the device has to outlive it.
    return std::make_unique<Output>(format, &first_sample);
  }
  base::WaitableEvent first_sample{false, false};

 private:
  class Output : public sound::SilentOutput {
   public:
    Output(const sound::PcmFormat& format, base::WaitableEvent* first_sample)
        : SilentOutput(format), first_sample_(first_sample) {}
    HRESULT Play(const void* data, int frames) override {
      // The exchange clears the pointer, so an output signals once, before the base class handles
      // the buffer.
      if (first_sample_) std::exchange(first_sample_, nullptr)->Signal();
      return SilentOutput::Play(data, frames);
    }

   private:
    base::WaitableEvent* first_sample_;
  };
};

inline scoped_refptr<ISourceStream> TuneStream(int times) {
  return zenmo::Make<DescriptorStream>(MakeTune(times));
}

inline void OpenAndWait(scoped_refptr<ISourceStream> stream,
                        playcore::AsyncPlaybackControl* control, WaitingForEvents* events) {
  playcore::OpenRequest request;
  request.stream = std::move(stream);
  // From the second round on, the song before may still be playing.
  control->Stop();
  control->Open(request);
  events->opened.Wait();
}

// The time from Play until the device has the first sample.
inline void MeasureFirstSample(benchmark::State& state, ListeningDevice* device) {
  // Declared before the control, hence destroyed after it: the control holds a pointer to it.
  WaitingForEvents events;
  playcore::AsyncPlaybackControl control(&events);
  double longest = 0;
  for (auto _ : state) {
    OpenAndWait(TuneStream(1), &control, &events);
    // Drops a signal left from the round before, which would end the wait at once.
    device->first_sample.Reset();
    const base::TimeTicks start = base::TimeTicks::Now();
    control.Play();
    device->first_sample.Wait();
    const double seconds = (base::TimeTicks::Now() - start).InSecondsF();
    // Counts only with UseManualTime; stopping and opening stay outside.
    state.SetIterationTime(seconds);
    longest = std::max(longest, seconds);
  }
  state.counters["longest_ms"] = longest * 1000;
}

// The share of one core from Play until the song's end.
inline void MeasurePlaying(benchmark::State& state,
                           const std::function<scoped_refptr<ISourceStream>()>& song) {
  WaitingForEvents events;
  playcore::AsyncPlaybackControl control(&events);
  double processor = 0, played = 0;
  for (auto _ : state) {
    OpenAndWait(song(), &control, &events);
    const base::TimeTicks start = base::TimeTicks::Now();
    // Subtracting here and adding after the end sums the differences: 2.0 before and 2.3 after add
    // 0.3 seconds.
    processor -= bench::ProcessorSeconds();
    control.Play();
    events.ended.Wait();
    processor += bench::ProcessorSeconds();
    played += (base::TimeTicks::Now() - start).InSecondsF();
  }
  state.counters["percent_of_a_core"] = 100 * processor / played;
}
