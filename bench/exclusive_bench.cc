// The exclusive outputs beside the default renderer, all on a silent card: the share of one
// core while a song plays, and the time from Play until the card has the first sample.
#include <benchmark/benchmark.h>

#include "bench/listening_player.h"
#include "playcore/engine/devices/output_device_config.h"
#include "playcore/formats/dsd/testing/dsd_files.h"
#include "playcore/sources/memory_stream.h"

namespace {

constexpr wchar_t kDefault[] = L"Default DirectSound Device";
constexpr wchar_t kAsio[] = L"ASIO：Listener";
constexpr wchar_t kWasapi[] = L"WASAPI:Listener";

// The one card: the default device, and an endpoint.
ListeningDevice* Choose(const wchar_t* entry, benchmark::State& state) {
  static const auto card = std::make_shared<ListeningDevice>();
  static const auto plugged = sound::AddPcmDevice(card);
  sound::SetDefaultPcmDevice(card);
  if (!playcore::OutputDeviceConfig::GetInstance()->SelectDeviceByName(entry)) {
    state.SkipWithError("no such entry");
  }
  return card.get();
}

void FirstSample(benchmark::State& state, const wchar_t* entry) {
  MeasureFirstSample(state, Choose(entry, state));
}

void Stereo(benchmark::State& state, const wchar_t* entry) {
  Choose(entry, state);
  MeasurePlaying(state, [] { return TuneStream(3); });
}

// Through ASIO it stays one-bit audio.
void Dsd64(benchmark::State& state, const wchar_t* entry) {
  using namespace playcore;
  static const std::string file = MakeDsdiff(
      {DsdiffProperties(2, 2'822'400), DsdiffSound(Modulate(Tone(440, 0.5), 8 * 2'822'400))});
  Choose(entry, state);
  MeasurePlaying(state, [] { return zenmo::Make<MemoryStream>(file.data(), file.size()); });
}

void Often(benchmark::internal::Benchmark* run) {
  run->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);
}
void Once(benchmark::internal::Benchmark* run) {
  run->Iterations(1)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(FirstSample, default, kDefault)->Apply(Often);
BENCHMARK_CAPTURE(FirstSample, asio, kAsio)->Apply(Often);
BENCHMARK_CAPTURE(FirstSample, wasapi, kWasapi)->Apply(Often);
BENCHMARK_CAPTURE(Stereo, default, kDefault)->Apply(Once);
BENCHMARK_CAPTURE(Stereo, asio, kAsio)->Apply(Once);
BENCHMARK_CAPTURE(Stereo, wasapi, kWasapi)->Apply(Once);
BENCHMARK_CAPTURE(Dsd64, as_pcm, kDefault)->Apply(Once);
BENCHMARK_CAPTURE(Dsd64, native, kAsio)->Apply(Once);

}  // namespace

BENCHMARK_MAIN();
