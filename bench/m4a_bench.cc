// How long a song of two hours takes to begin: from opening the M4A file, which the
// system has in its cache, to the first block of PCM. And the part of it in which the
// container is opened: that is libavformat reading the sample table.
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <filesystem>

#include "platform/base/file_path.h"
#include "playcore/formats/mp4/quick_time_container.h"
#include "playcore/include/decoder.h"
#include "playcore/sources/file_stream.h"

namespace {

// Null when ffmpeg fails. The file goes with the program.
const base::FilePath* Song() {
  struct File {
    const std::string path = std::filesystem::temp_directory_path() / "zenmo-long.m4a";
    const base::FilePath wide_path = base::FilePath::FromUTF8(path);
    ~File() { std::filesystem::remove(path); }
  };
  static const File file;
  static const bool made = [] {
    const std::string minute = file.path + "-minute.m4a";
    const std::string ffmpeg = "ffmpeg -nostdin -v error -y ";
    const std::string make = ffmpeg + "-f lavfi -i sine=440:r=44100 -t 60 -ac 2 -c:a aac " +
                             minute + " && " + ffmpeg + "-stream_loop 119 -i " + minute +
                             " -c copy " + file.path;
    const bool success = system(make.c_str()) == 0;
    std::filesystem::remove(minute);
    return success;
  }();
  return made ? &file.wide_path : nullptr;
}

void FirstPcm(benchmark::State& state) {
  if (!Song()) return state.SkipWithError("ffmpeg failed");
  for (auto _ : state) {
    scoped_refptr<IDecoderEx> decoder;
    CreateDecoderEx(decoder.Receive());
    char block[4096];
    if (!decoder->Open(Song()->value().c_str()) ||
        decoder->Read(block, sizeof(block)) != sizeof(block)) {
      return state.SkipWithError("no sound");
    }
    state.PauseTiming();
    decoder = nullptr;
    state.ResumeTiming();
  }
}
BENCHMARK(FirstPcm)->UseRealTime()->Unit(benchmark::kMillisecond);

void OpenContainer(benchmark::State& state) {
  if (!Song()) return state.SkipWithError("ffmpeg failed");
  for (auto _ : state) {
    playcore::QuickTimeContainer container(playcore::FileStream::Open(*Song()).get());
    if (!container.Open()) return state.SkipWithError("not opened");
  }
}
BENCHMARK(OpenContainer)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
