// What it costs to turn a frame of stereo DSD, 1/75 second, into float PCM at
// 44,100 Hz: for us and for FFmpeg.
#include <benchmark/benchmark.h>

extern "C" {
#include <libswresample/swresample.h>
}

#include "bench/dsd_ffmpeg.h"
#include "playcore/formats/dsd/pcm/dsdpcm_converter.h"
#include "playcore/formats/dsd/testing/dsd_sound.h"

namespace {

// Converts the same sixteen frames of a 440 Hz tone over and over, once with the project's
// converter and once with FFmpeg's decoder followed by its resampler. Each iteration is one frame,
// so the item rates compare directly. A frame has 2822400 / 75 = 37632 bits a channel, which is
// 9408 bytes for two.
constexpr int kFrameSize = 9408;

const playcore::DsdSound kMusic = playcore::Modulate(playcore::Tone(440, 0.4), 2822400 / 75 * 16);

std::span<const uint8_t> Frame(int64_t number) {
  // Wraps after 16 frames, the length of kMusic: number 17 starts at byte 9408 again.
  return std::span(kMusic.bytes).subspan(number % 16 * kFrameSize, kFrameSize);
}

void Ours(benchmark::State& state) {
  playcore::dsdpcm_converter_i converter;
  converter.init(2, 2822400, 44100);
  // 44100 / 75 = 588 samples a channel for each frame.
  std::vector<float> pcm(2 * 588);
  int64_t i = 0;
  for (auto _ : state) converter.convert(Frame(i++).data(), pcm.data(), kFrameSize);
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(Ours);

void Ffmpeg(benchmark::State& state) {
  FfmpegDsdDecoder decoder(AV_CODEC_ID_DSD_MSBF);
  AVChannelLayout stereo = AV_CHANNEL_LAYOUT_STEREO;
  SwrContext* resampler = nullptr;
  // The decoder gives 4704 planar samples a channel at 352800 Hz; the resampler takes them down to
  // about 588 and interleaves them, so room for 1000 is ample.
  swr_alloc_set_opts2(&resampler, &stereo, AV_SAMPLE_FMT_FLT, 44100, &stereo, AV_SAMPLE_FMT_FLTP,
                      352800, 0, nullptr);
  swr_init(resampler);
  std::vector<float> pcm(2 * 1000);
  int64_t i = 0;
  for (auto _ : state) {
    const AVFrame* frame = decoder.Decode(Frame(i++));
    auto* out = reinterpret_cast<uint8_t*>(pcm.data());
    swr_convert(resampler, &out, 1000, const_cast<const uint8_t**>(frame->extended_data),
                frame->nb_samples);
  }
  state.SetItemsProcessed(state.iterations());
  swr_free(&resampler);
}
BENCHMARK(Ffmpeg);

}  // namespace

BENCHMARK_MAIN();
