// How many times faster than it plays the effects run, on one core: stereo at
// 44100 Hz in blocks of 1024 frames.
#include <benchmark/benchmark.h>
#include <sndfile.h>
#include <stdlib.h>
#include <unistd.h>

#include <cmath>
#include <cstdio>
#include <string>
#include <vector>

#include "dsp/engine/bass/bass_enhancer.h"
#include "dsp/engine/convolver/corvex_ir.h"
#include "dsp/engine/pcm16.h"
#include "dsp/engine/post_fx_engine.h"
#include "dsp/include/dsp_manager.h"
#include "dsp/include/pcm_buffer_plugin.h"
#include "dsp/plugins/audio_effect_plugin.h"
#include "dsp/plugins/orvex_ir.h"
#include "platform/base/file_path.h"
#include "platform/base/waitable_event.h"

namespace {

// Feeds blocks of noise to single effects, to a plugin with a two-second impulse response loaded
// from a WAV file, and to the plugin manager with a tap in its chain. Each benchmark sets up its
// effect and hands Measure a function that processes one block. Measure owns the input and the
// loop, and turns the iteration count into a multiple of playing speed.
constexpr int kRate = 44100;
constexpr int kBlock = 1024;

// Noise that decays by `decay` dB a second.
std::vector<float> Noise(int frames, double level, double decay = 0) {
  std::vector<float> samples(2 * frames);
  uint32_t seed = 1;
  for (int i = 0; i < 2 * frames; ++i) {
    // The arithmetic wraps at 32 bits and the seed is fixed, so every run gets the same noise.
    seed = seed * 1664525 + 1013904223;
    // The quotient less one lies in [-1, 1). i / 2 is the frame number, so both channels fade
    // alike: with a decay of 30, the factor after one second is 10^-1.5, about 0.032.
    samples[i] = static_cast<float>(level * (seed / 2147483648.0 - 1) *
                                    std::pow(10, -decay / 20 * (i / 2) / kRate));
  }
  return samples;
}

const std::vector<float>& TwoSecondResponse() {
  // Built on first use and then shared. At 30 dB a second it has faded by 60 dB at its end.
  static const std::vector<float> response = Noise(2 * kRate, 0.02, 30);
  return response;
}

// `process` takes 16-bit samples or floats.
template <class Sample, class Process>
void Measure(benchmark::State& state, Process process) {
  const std::vector<float> music = Noise(64 * kBlock, 0.3);
  std::vector<Sample> samples(music.begin(), music.end());
  // The constructor above only cuts floats to integers, which turns noise below 0.3 into zeros, so
  // 16-bit samples are filled again with scaled values.
  if constexpr (sizeof(Sample) == 2) {
    for (size_t i = 0; i < music.size(); ++i) samples[i] = dsp::ToPcm16(music[i]);
  }
  std::vector<Sample> block(2 * kBlock);
  size_t position = 0;
  for (auto _ : state) {
    // The effect works on a copy, so the music stays as it was for the next round.
    std::copy_n(&samples[position], 2 * kBlock, block.begin());
    // The music is exactly 64 blocks, so the position returns to 0 after the last one and no copy
    // runs past the end.
    position = (position + 2 * kBlock) % samples.size();
    benchmark::DoNotOptimize(process(block.data(), kBlock));
  }
  state.counters["times_real_time"] = benchmark::Counter(
      static_cast<double>(state.iterations()) * kBlock / kRate, benchmark::Counter::kIsRate);
}

void PostProcessEngine(benchmark::State& state) {
  dsp::PostFxEngine engine;
  engine.Switch(dsp::PostFxEngine::kGainB, true);
  engine.Switch(dsp::PostFxEngine::kReverbB, true);
  Measure<int16_t>(state, [&](int16_t* data, int frames) { return engine.ProcessB(data, frames); });
}
BENCHMARK(PostProcessEngine);

void BassPath(benchmark::State& state) {
  dsp::BassEnhancer bass;
  bass.Configure(kRate, 2);
  bass.SetLevel(0.5f);
  bass.Enable(true);
  Measure<float>(state, [&](float* data, int frames) { return bass.Process(data, frames); });
}
BENCHMARK(BassPath);

void ConvolverWithTwoSeconds(benchmark::State& state) {
  dsp::COrvexIR convolver;
  convolver.SetKernel(dsp::COrvexIR::LoadKernel(TwoSecondResponse(), 2));
  Measure<float>(state, [&](float* data, int frames) { return convolver.Process(data, frames); });
}
BENCHMARK(ConvolverWithTwoSeconds);

// The second using declaration makes `process` public here, so the benchmark can call it without a
// manager.
struct Plugin : dsp::AudioEffectPlugin {
  using AudioEffectPlugin::AudioEffectPlugin;
  using AudioEffectPlugin::process;
};

void AllEffectsWithTwoSeconds(benchmark::State& state) {
  // The process number keeps two runs at the same time from writing the same file.
  const std::string path = "/tmp/dsp_engine_bench." + std::to_string(getpid()) + ".wav";
  SF_INFO info{};
  info.samplerate = kRate;
  info.channels = 2;
  info.format = SF_FORMAT_WAV | SF_FORMAT_FLOAT;
  SNDFILE* file = sf_open(path.c_str(), SFM_WRITE, &info);
  sf_writef_float(file, TwoSecondResponse().data(), 2 * kRate);
  sf_close(file);

  Plugin plugin(0xFF, base::FilePath::FromUTF8(path).value());
  plugin.Load();
  plugin.Enable(true);
  base::WaitableEvent loaded(false, false);
  // This task queues behind those already posted to the runner. Waiting for it keeps the loop from
  // starting, and the file from being removed, while the response may still be loading.
  dsp::OrvexIR::Get()->task_runner()->PostTask(FROM_HERE, [&] { loaded.Signal(); });
  loaded.Wait();
  std::remove(path.c_str());
  Measure<int16_t>(
      state, [&](int16_t* data, int frames) { return plugin.process(data, 2, frames, 16, kRate); });
}
BENCHMARK(AllEffectsWithTwoSeconds);

// What the way through floats and back costs.
void ChainWithTap(benchmark::State& state) {
  DSPManager manager;
  scoped_refptr<DSPPlugin> tap(new PCMBufferPlugin);
  tap->Enable(true);
  manager.AddPlugin(tap.get(), 0);
  Measure<int16_t>(state, [&](int16_t* data, int frames) {
    int size = 0;
    // Input and output are the same block, of 4096 bytes. `size` receives the length of the
    // output.
    manager.InitDspManager()->Process(data, 4 * frames, data, &size, kRate, 2, 16, 0);
    return size;
  });
}
BENCHMARK(ChainWithTap);

}  // namespace

// Takes the place of BENCHMARK_MAIN so that the variable is set before any benchmark runs; the 1
// replaces a value that is already there.
int main(int argc, char** argv) {
  setenv("ZENMO_SOUND", "null", 1);  // leaves the machine's volume alone
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
