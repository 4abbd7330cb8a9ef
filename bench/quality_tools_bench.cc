// Four minutes at 44,100 Hz: Discverify in processor time, and soundgrade on an MP3 file
// against ffmpeg's decoding of it, both with their starts.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <vector>

#include "bench/measures.h"
#include "discverify/include/discverify.h"
#include "platform/base/native_library.h"

namespace {

using namespace bench;

// Times two judgements of sound quality on generated noise: a library call on samples in memory,
// and a command-line program on an MP3 file. The second is set against a plain ffmpeg decode of
// the same file, with child processes included in both sums.
void DiscverifyOfNoise(benchmark::State& state) {
  std::vector<float> noise(240 * 44100);
  // The default seed gives the same noise in every run.
  std::minstd_rand random;
  std::ranges::generate(noise, [&] { return std::uniform_real_distribution(-0.5f, 0.5f)(random); });
  for (auto _ : state) {
    if (!Discverify(noise.data(), noise.size(), 44100)) state.SkipWithError("wrong verdict");
  }
}

void SoundgradeAgainstFfmpeg(benchmark::State& state) {
  const std::string song = ScratchPath("song.mp3");
  RunFfmpeg("-f lavfi -i anoisesrc=d=240:r=44100:a=0.5 -ac 2 -b:a 256k " + song);
  // Turns the printed number into an exit status: zero, or no number, makes the command fail.
  const std::string command =
      "test $(" + base::OwnModuleFolder().AsUTF8() + "/soundgrade " + song + ") -gt 0";
  double ours = 0, theirs = 0;
  for (auto _ : state) {
    ours += ProcessorSecondsOf([&] {
      if (system(command.c_str()) != 0) state.SkipWithError("no estimate");
    });
    theirs += ProcessorSecondsOf([&] { RunFfmpeg("-i " + song + " -f null -"); });
  }
  state.counters["processor_s"] = ours / state.iterations();
  // 0.5 would mean half of ffmpeg's processor time.
  state.counters["of_ffmpeg"] = ours / theirs;
}

BENCHMARK(DiscverifyOfNoise)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(SoundgradeAgainstFfmpeg)->Iterations(3)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
