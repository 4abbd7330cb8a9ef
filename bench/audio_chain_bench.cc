// How many times faster than it plays the player's own processing runs, on one
// core: stereo at 44100 Hz in 16 bits, in the pieces that the filter cuts.
#include <benchmark/benchmark.h>

#include <atomic>
#include <cmath>
#include <cstring>
#include <vector>

#include "common/unknown.h"
#include "platform/graph/mem_allocator.h"
#include "playcore/audio/asp_manager.h"

namespace {

// Runs a short block of synthetic music through the equalizer alone, and then through the whole
// manager with equalizer, amplifier and spectrum switched on. Both benchmarks put the original
// samples back before every pass and report seconds of music per second of measured time. The
// manager's one also needs a running segment with a clock, and a media sample from a committed
// allocator.
constexpr int kRate = 44100;
// A thirtieth of a second: 1470 / 44100. At 4 bytes a frame the block has 5880 bytes.
constexpr int kFrames = 1470;
constexpr int kBytes = 4 * kFrames;

std::vector<int16_t> Music() {
  std::vector<int16_t> samples;
  for (int i = 0; i < kFrames; ++i) {
    const double t = 2 * M_PI * i / kRate;
    // The two tones together peak at 16000 at most, which leaves headroom below 32767 before any
    // gain.
    samples.push_back(12000 * std::sin(300 * t) + 4000 * std::sin(3100 * t));
    samples.push_back(12000 * std::sin(240 * t) + 4000 * std::sin(5200 * t));
  }
  return samples;
}

void SetTimesRealTime(benchmark::State& state) {
  // Thirty iterations are one second of music; if they take 10 ms, the counter shows 100.
  state.counters["times_real_time"] = benchmark::Counter(
      static_cast<double>(state.iterations()) * kFrames / kRate, benchmark::Counter::kIsRate);
}

void Equalizer(benchmark::State& state) {
  scoped_refptr<playcore::Equalizer> equalizer = new playcore::Equalizer;
  const std::vector<int16_t> music = Music();
  std::vector<int16_t> block(music);
  for (auto _ : state) {
    // Process may change the block in place, so without this copy the gain would pile up from pass
    // to pass.
    std::memcpy(block.data(), music.data(), kBytes);
    int bytes = kBytes;
    equalizer->Process(block.data(), &bytes, kRate, 2, 16);
  }
  SetTimesRealTime(state);
}
BENCHMARK(Equalizer);

// Every time has come, so that no spectrum waits to be computed.
class LateClock : public zenmo::Implements<IReferenceClock> {
 public:
  HRESULT GetTime(REFERENCE_TIME* out) override { return *out = INT64_MAX, S_OK; }
  HRESULT AdviseTime(REFERENCE_TIME, REFERENCE_TIME, base::WaitableEvent* event,
                     intptr_t*) override {
    // Signals before returning, so whoever waits on the event goes on at once, and Unadvise has
    // nothing to cancel.
    event->Signal();
    return S_OK;
  }
  HRESULT Unadvise(intptr_t) override { return S_FALSE; }
};

// Counts the processor time of all threads.
void EqualizerAmplifierAndSpectrum(benchmark::State& state) {
  scoped_refptr<playcore::ASPManager> manager = new playcore::ASPManager;
  std::atomic<int> spectra{0};
  const auto connection = manager->ConnectSpectrumSlot([&](const float**, int, int) { ++spectra; });
  manager->SetEqualizerEnabled(true);
  manager->SetEqualizerBand(17, 6);
  manager->OnVolumeChanged(150);
  manager->SetSpectrumEnabled(true);

  const WAVEFORMATEX format{WAVE_FORMAT_PCM, 2, kRate, 4 * kRate, 4, 16, 0};
  const int filter = manager->AddFilter();
  manager->NewSegment(filter, 0, &format, zenmo::Make<LateClock>());
  manager->Run(filter, 0);

  auto allocator = zenmo::Make<base_classes_port::MemAllocator>("bench", nullptr, nullptr);
  const AllocatorProperties wanted{.count = 1, .size = kBytes, .align = 1, .prefix = 0};
  AllocatorProperties actual;
  // The size has to be set before Commit, and GetBuffer gives out nothing until Commit. The one
  // buffer holds exactly one block and is reused for every pass.
  allocator->SetProperties(&wanted, &actual);
  allocator->Commit();
  scoped_refptr<IMediaSample> sample;
  allocator->GetBuffer(sample.Receive());
  BYTE* data;
  sample->GetPointer(&data);

  const std::vector<int16_t> music = Music();
  for (auto _ : state) {
    std::memcpy(data, music.data(), kBytes);
    manager->ProcessSample(filter, sample.get());
  }
  SetTimesRealTime(state);
  // Divides by seconds of music, not of running time: 900 passes count as 30 seconds.
  state.counters["spectra_a_second"] =
      spectra / (static_cast<double>(state.iterations()) * kFrames / kRate);
}
BENCHMARK(EqualizerAmplifierAndSpectrum)->MeasureProcessCPUTime();

}  // namespace

BENCHMARK_MAIN();
