// How many frames of compressed one-bit audio we decode in a second, alone and
// with eight workers, and how many FFmpeg's decoder. A second of music has 75.
#include <benchmark/benchmark.h>

#include <array>
#include <cmath>

#include "bench/dsd_ffmpeg.h"
#include "playcore/formats/dsd/dst/dst_decoder_pool.h"
#include "playcore/formats/dsd/testing/dst_encoder.h"

namespace {

using Frames = std::vector<std::vector<uint8_t>>;

constexpr int kFrameSize = 9408;

// Half a second of a chord with some noise.
const Frames kMusic = [] {
  uint32_t random = 1;
  auto wave = [&random](int channel, double time) {
    random = random * 1664525 + 1013904223;
    double value = (random >> 8) * 0x1p-24 * 0.02;
    for (double hertz : {220.0, 277.2, 329.6, 880.0}) {
      value += 0.1 * std::sin(2 * M_PI * (hertz + channel) * time);
    }
    return value;
  };
  return playcore::EncodeDst(playcore::Modulate(wave, 2822400 / 2));
}();

void Ours(benchmark::State& state) {
  playcore::DstFrameDecoder decoder;
  decoder.init(2, 64);
  std::vector<uint8_t> output(kFrameSize);
  size_t i = 0;
  for (auto _ : state) {
    const auto& frame = kMusic[i++ % kMusic.size()];
    if (decoder.decode(frame.data(), output.data(), frame.size(), 0) != 0) {
      state.SkipWithError("refused");
    }
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(Ours);

// Its decoder turns the one-bit samples into PCM at once. Here ours are turned
// by the same code, and must come out the same.
void OursWithPcm(benchmark::State& state) {
  playcore::DstFrameDecoder decoder;
  decoder.init(2, 64);
  FfmpegDsdDecoder to_pcm(AV_CODEC_ID_DSD_MSBF), theirs(AV_CODEC_ID_DST);
  std::vector<uint8_t> output(kFrameSize);
  size_t i = 0;
  for (auto _ : state) {
    const auto& frame = kMusic[i++ % kMusic.size()];
    decoder.decode(frame.data(), output.data(), frame.size(), 0);
    const AVFrame* pcm = to_pcm.Decode(output);
    if (i > kMusic.size()) continue;
    state.PauseTiming();
    const AVFrame* expected = theirs.Decode(frame);
    for (int sample = 0; sample < 2 * pcm->nb_samples; ++sample) {
      const auto* channel = reinterpret_cast<const float*>(pcm->extended_data[sample % 2]);
      if (reinterpret_cast<const float*>(expected->data[0])[sample] != channel[sample / 2]) {
        state.SkipWithError("differs from FFmpeg's");
      }
    }
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(OursWithPcm);

void Ffmpeg(benchmark::State& state) {
  FfmpegDsdDecoder decoder(AV_CODEC_ID_DST);
  size_t i = 0;
  for (auto _ : state) {
    if (!decoder.Decode(kMusic[i++ % kMusic.size()])) state.SkipWithError("refused");
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(Ffmpeg);

void EightWorkers(benchmark::State& state) {
  playcore::DstDecoderPool pool;
  pool.Start(2, 2822400);
  std::array<std::vector<uint8_t>, playcore::DstDecoderPool::kSlots> outputs;
  outputs.fill(std::vector<uint8_t>(kFrameSize));
  size_t i = 0;
  for (auto _ : state) {
    const auto& frame = kMusic[i++ % kMusic.size()];
    pool.Decode(frame.data(), frame.size(), outputs[pool.current()].data());
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(EightWorkers)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
