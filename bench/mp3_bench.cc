// Processor time of pulling the PCM out of an MP3 file through the decoder
// object, against mpg123's own program with the same file.
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <vector>

#include "bench/measures.h"
#include "platform/base/file_path.h"
#include "platform/base/ref_counted.h"
#include "playcore/include/decoder.h"

namespace {

using namespace bench;

int64_t PullPcm(const std::string& path) {
  scoped_refptr<IDecoderEx> decoder;
  CreateDecoderEx(decoder.Receive());
  if (!decoder->Open(base::FilePath::FromUTF8(path).value().c_str())) return 0;
  std::vector<char> buffer(1 << 18);
  int64_t bytes = 0;
  while (int read = decoder->Read(buffer.data(), static_cast<int>(buffer.size()))) bytes += read;
  return bytes;
}

void Mp3ToPcm(benchmark::State& state) {
  const std::string path = ScratchPath("song.mp3");
  // Ten minutes of sound that keeps the decoder busy.
  RunFfmpeg("-f lavfi -i 'anoisesrc=r=44100:c=pink:a=0.3:s=1' -t 600 -ac 2 -b:a 192k " + path);
  const std::string program = "exec mpg123 -q -s " + path + " > /dev/null";

  double ours = 0, theirs = 0;
  for (auto _ : state) {
    const double before = ProcessorSeconds(RUSAGE_SELF);
    if (PullPcm(path) < 600 * 44100 * 4) return state.SkipWithError("sound is missing");
    ours += ProcessorSeconds(RUSAGE_SELF) - before;

    const double before_program = ProcessorSeconds(RUSAGE_CHILDREN);
    if (system(program.c_str()) != 0) return state.SkipWithError("mpg123 failed");
    theirs += ProcessorSeconds(RUSAGE_CHILDREN) - before_program;
  }
  state.counters["decoder_s"] = ours / state.iterations();
  state.counters["mpg123_s"] = theirs / state.iterations();
  state.counters["ratio"] = ours / theirs;
}
BENCHMARK(Mp3ToPcm)->Iterations(5)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
