// The codec library's part in what a user waits for: opening a file with a large
// cover until its first sound, and a recording's load on the thread of the music.
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <cmath>
#include <filesystem>
#include <vector>

#include "platform/base/file_path.h"
#include "platform/base/ref_counted.h"
#include "playcore/include/decoder.h"
#include "playcore/include/encoder_wrapper.h"

namespace {

const std::string kFolder = std::filesystem::temp_directory_path();

std::wstring Wide(const std::string& path) { return base::FilePath::FromUTF8(path).value(); }

void OpenFlac(benchmark::State& state) {
  const std::string path = kFolder + "/zenmo-bench.flac";
  const std::string make =
      "ffmpeg -nostdin -v error -y -f lavfi -i anoisesrc=r=44100:d=60 "
      "-f lavfi -i color=s=3000x3000:d=0.04 -map 0 -map 1 -disposition:v attached_pic " +
      path;
  if (system(make.c_str()) != 0) return state.SkipWithError("ffmpeg failed");
  scoped_refptr<IDecoderEx> decoder;
  CreateDecoderEx(decoder.Receive());
  for (auto _ : state) {
    char sample[4];
    if (!decoder->Open(Wide(path).c_str()) || decoder->Read(sample, 4) != 4) {
      return state.SkipWithError("no sound");
    }
  }
  std::filesystem::remove(path);
}
BENCHMARK(OpenFlac)->UseRealTime()->Unit(benchmark::kMillisecond);

// A second of stereo sound in blocks of 50 ms.
void Encode(benchmark::State& state) {
  constexpr int kRate = 44100, kBlock = kRate / 20;
  std::vector<int16_t> sound(2 * kRate);
  for (size_t i = 0; i < sound.size(); ++i) {
    sound[i] = static_cast<int16_t>(9000 * std::sin(i * 0.03) + rand() % 4000);
  }
  const std::string path = kFolder + "/zenmo-bench.out";
  scoped_refptr<IEncoderWrapper> encoder;
  CreateEncoderWrapper(encoder.Receive());
  encoder->Open(Wide(path).c_str(), static_cast<int>(state.range(0)), 128);
  for (auto _ : state) {
    for (int frame = 0; frame < kRate; frame += kBlock) {
      if (encoder->Write(&sound[2 * frame], kBlock, kRate, 2, 16) != S_OK) {
        return state.SkipWithError("can't encode");
      }
    }
  }
  encoder->Finish();
  std::filesystem::remove(path);
}
BENCHMARK(Encode)
    ->ArgName("format")
    ->Arg(kWaveFile)
    ->Arg(kFlacFile)
    ->Arg(kMp3File)
    ->Arg(kM4aFile)
    ->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
