// What it takes to play an opened file: the time from Play until the device has
// the first sample, and the share of one core while it plays.
#include <benchmark/benchmark.h>

#include "bench/listening_player.h"

namespace {

void PlayToFirstSample(benchmark::State& state) {
  auto device = std::make_shared<ListeningDevice>();
  sound::SetDefaultPcmDevice(device);
  MeasureFirstSample(state, device.get());
}
BENCHMARK(PlayToFirstSample)->UseManualTime()->Iterations(50)->Unit(benchmark::kMillisecond);

void PlayStereo(benchmark::State& state) {
  sound::SetDefaultPcmDevice(std::make_shared<sound::SilentDevice>());
  MeasurePlaying(state, [] { return TuneStream(6); });  // longer than what is read ahead
}
BENCHMARK(PlayStereo)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
