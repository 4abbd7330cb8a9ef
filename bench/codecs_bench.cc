// The codec library's part in what a user waits for: opening a file with a large
// cover until its first sound, and a recording's load on the thread of the music.
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <cmath>
#include <fstream>
#include <vector>

#include "bench/measures.h"
#include "platform/base/file_path.h"
#include "platform/base/ref_counted.h"
#include "playcore/include/decoder.h"
#include "playcore/include/encoder_wrapper.h"

namespace {

using namespace bench;

// Times the codec library through its decoder and encoder interfaces, on files made in the scratch
// directory. One benchmark opens a FLAC file with a large picture and reads its first bytes, one
// encodes noisy sound into each of four formats, and one compares the processor time of MP3
// encoding with ffmpeg's. The library takes wide paths, so each path built for ffmpeg's command
// line is converted here first.
std::wstring Wide(const std::string& path) { return base::FilePath::FromUTF8(path).value(); }

void OpenFlac(benchmark::State& state) {
  const std::string path = ScratchPath("song.flac");
  // The colour source gives 25 pictures a second, so 0.04 seconds yield just one, which is
  // attached as the cover to a minute of noise.
  RunFfmpeg(
      "-f lavfi -i anoisesrc=r=44100:d=60 -f lavfi -i color=s=3000x3000:d=0.04 "
      "-map 0 -map 1 -disposition:v attached_pic " +
      path);
  scoped_refptr<IDecoderEx> decoder;
  CreateDecoderEx(decoder.Receive());
  for (auto _ : state) {
    char sample[4];
    // Open alone may leave work for later, so the time runs until four bytes of sound have really
    // come.
    if (!decoder->Open(Wide(path).c_str()) || decoder->Read(sample, 4) != 4) {
      return state.SkipWithError("no sound");
    }
  }
}
BENCHMARK(OpenFlac)->UseRealTime()->Unit(benchmark::kMillisecond);

std::vector<int16_t> NoisyTone(int frames) {
  std::vector<int16_t> sound(2 * frames);
  for (size_t i = 0; i < sound.size(); ++i) {
    // rand() % 4000 adds 0 to 3999, so samples lie between -9000 and 12999 and fit into 16 bits.
    sound[i] = static_cast<int16_t>(9000 * std::sin(i * 0.03) + rand() % 4000);
  }
  return sound;
}

// A second of stereo sound in blocks of 50 ms.
void Encode(benchmark::State& state) {
  // 44100 / 20 is 2205 frames, and 20 such blocks fill the second exactly, so the last Write
  // doesn't run past the end of `sound`.
  constexpr int kRate = 44100, kBlock = kRate / 20;
  const std::vector<int16_t> sound = NoisyTone(kRate);
  const std::string path = ScratchPath("song.out");
  scoped_refptr<IEncoderWrapper> encoder;
  CreateEncoderWrapper(encoder.Receive());
  // Opened once for all iterations: each one adds another second to the same file, and neither
  // Open nor Finish is timed.
  encoder->Open(Wide(path).c_str(), static_cast<int>(state.range(0)), 128);
  for (auto _ : state) {
    for (int frame = 0; frame < kRate; frame += kBlock) {
      if (encoder->Write(&sound[2 * frame], kBlock, kRate, 2, 16) != S_OK) {
        return state.SkipWithError("can't encode");
      }
    }
  }
  encoder->Finish();
}
BENCHMARK(Encode)
    ->ArgName("format")
    ->Arg(kWaveFile)
    ->Arg(kFlacFile)
    ->Arg(kMp3File)
    ->Arg(kM4aFile)
    ->Unit(benchmark::kMillisecond);

// Two minutes of the same sound by us and by ffmpeg, whose start is left out.
void Mp3AgainstFfmpeg(benchmark::State& state) {
  constexpr int kRate = 44100, kBlock = kRate / 20, kFrames = 120 * kRate;
  const std::vector<int16_t> sound = NoisyTone(kFrames);
  const std::string raw = ScratchPath("song.raw"), path = ScratchPath("song.mp3");
  // 4 bytes a frame make 21,168,000 bytes. The temporary stream closes here, before ffmpeg reads
  // the file.
  std::ofstream(raw).write(reinterpret_cast<const char*>(sound.data()), 4 * kFrames);
  const auto by_ffmpeg = [&](const std::string& seconds) {
    const double before = ProcessorSeconds(RUSAGE_CHILDREN);
    RunFfmpeg("-f s16le -ar 44100 -ac 2 -i " + raw + " -t " + seconds + " -b:a 128k " + path);
    return ProcessorSeconds(RUSAGE_CHILDREN) - before;
  };
  for (auto _ : state) {
    // The run of 0.1 seconds costs about as much to start as the long one, so the difference is
    // the encoding of 119.9 seconds.
    const double theirs = by_ffmpeg("120") - by_ffmpeg("0.1");
    scoped_refptr<IEncoderWrapper> encoder;
    CreateEncoderWrapper(encoder.Receive());
    encoder->Open(Wide(path).c_str(), kMp3File, 128);
    // Starts after Open, as ffmpeg's start is left out too. Finish comes before the second
    // reading, so the work it does is counted.
    const double before = ProcessorSeconds(RUSAGE_SELF);
    for (int frame = 0; frame < kFrames; frame += kBlock) {
      encoder->Write(&sound[2 * frame], kBlock, kRate, 2, 16);
    }
    if (encoder->Finish() != S_OK) return state.SkipWithError("can't encode");
    state.counters["of_ffmpeg"] = (ProcessorSeconds(RUSAGE_SELF) - before) / theirs;
  }
}
BENCHMARK(Mp3AgainstFfmpeg)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
