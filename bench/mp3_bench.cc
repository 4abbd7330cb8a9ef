// Processor time of pulling the PCM out of an MP3 file through the decoder
// object, against mpg123's own program with the same file.
#include <benchmark/benchmark.h>
#include <stdlib.h>
#include <sys/resource.h>

#include <filesystem>
#include <vector>

#include "platform/base/file_path.h"
#include "platform/base/ref_counted.h"
#include "playcore/include/decoder.h"

namespace {

double SecondsOf(int who) {
  rusage usage;
  getrusage(who, &usage);
  return usage.ru_utime.tv_sec + usage.ru_stime.tv_sec +
         (usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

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
  const std::string path = std::filesystem::temp_directory_path() / "zenmo-bench.mp3";
  // Ten minutes of sound that keeps the decoder busy.
  const std::string make =
      "ffmpeg -nostdin -v error -y -f lavfi -i "
      "'anoisesrc=r=44100:c=pink:a=0.3:s=1' -t 600 -ac 2 -b:a 192k " +
      path;
  const std::string program = "exec mpg123 -q -s " + path + " > /dev/null";
  if (system(make.c_str()) != 0) return state.SkipWithError("ffmpeg failed");

  double ours = 0, theirs = 0;
  for (auto _ : state) {
    const double before = SecondsOf(RUSAGE_SELF);
    if (PullPcm(path) < 600 * 44100 * 4) return state.SkipWithError("sound is missing");
    ours += SecondsOf(RUSAGE_SELF) - before;

    const double before_program = SecondsOf(RUSAGE_CHILDREN);
    if (system(program.c_str()) != 0) return state.SkipWithError("mpg123 failed");
    theirs += SecondsOf(RUSAGE_CHILDREN) - before_program;
  }
  state.counters["decoder_s"] = ours / state.iterations();
  state.counters["mpg123_s"] = theirs / state.iterations();
  state.counters["ratio"] = ours / theirs;
  std::filesystem::remove(path);
}
BENCHMARK(Mp3ToPcm)->Iterations(5)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
