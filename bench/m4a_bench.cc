// How long a song of two hours takes to begin: from opening the M4A file, which the
// system has in its cache, to the first block of PCM. And the part of it in which the
// container is opened: that is libavformat reading the sample table.
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include "bench/measures.h"
#include "platform/base/file_path.h"
#include "playcore/formats/mp4/quick_time_container.h"
#include "playcore/include/decoder.h"
#include "playcore/sources/file_stream.h"

namespace {

using namespace bench;

// The first call makes it.
const base::FilePath& Song() {
  static const base::FilePath song = [] {
    const std::string minute = ScratchPath("minute.m4a"), whole = ScratchPath("long.m4a");
    RunFfmpeg("-f lavfi -i sine=440:r=44100 -t 60 -ac 2 -c:a aac " + minute);
    RunFfmpeg("-stream_loop 119 -i " + minute + " -c copy " + whole);
    return base::FilePath::FromUTF8(whole);
  }();
  return song;
}

void FirstPcm(benchmark::State& state) {
  const base::FilePath& song = Song();
  for (auto _ : state) {
    scoped_refptr<IDecoderEx> decoder;
    CreateDecoderEx(decoder.Receive());
    char block[4096];
    if (!decoder->Open(song.value().c_str()) ||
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
  const base::FilePath& song = Song();
  for (auto _ : state) {
    playcore::QuickTimeContainer container(playcore::FileStream::Open(song).get());
    if (!container.Open()) return state.SkipWithError("not opened");
  }
}
BENCHMARK(OpenContainer)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
