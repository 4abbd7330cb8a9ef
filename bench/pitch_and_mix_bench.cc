// Two minutes of stereo at 44,100 Hz: through the pitch filter against soundstretch, and
// with a voice into an M4A file against ffmpeg. "processor_s" is the processor time of all
// threads, or of the other program.
#include <benchmark/benchmark.h>
#include <stdlib.h>
#include <sys/resource.h>

#include <filesystem>
#include <fstream>

#include "platform/base/waitable_event.h"
#include "platform/win32/com.h"
#include "playcore/audio/collectors/pcm_collector.h"
#include "playcore/audio/mixing/pitch_transform_filter.h"
#include "playcore/engine/mixing/mix_stream.h"
#include "playcore/formats/wave/wave_splitter.h"
#include "playcore/sources/file_stream.h"
#include "playcore/sources/media_source.h"

namespace {

using namespace playcore;

const std::string kFfmpeg = "ffmpeg -nostdin -v error -y ";

// The files go with the program.
std::string Path(const std::string& name) {
  static const struct Folder {
    std::string path = std::filesystem::temp_directory_path() / "zenmo-mix-XXXXXX";
    Folder() {
      const std::string noise =
          kFfmpeg + "-f lavfi -i anoisesrc=c=pink:a=0.3:d=120 -ac 2 -bitexact ";
      if (!mkdtemp(path.data()) ||
          system((noise + "-ar 44100 " + path + "/song.wav && " + noise + path + "/voice.wav && " +
                  kFfmpeg + "-i " + path + "/song.wav " + path + "/song.mp3")
                     .c_str()) != 0) {
        abort();
      }
    }
    ~Folder() { std::filesystem::remove_all(path); }
  } folder;
  return folder.path + "/" + name;
}

scoped_refptr<FileStream> Open(const std::string& name) {
  return FileStream::Open(base::FilePath::FromUTF8(Path(name)));
}

double ProcessorSeconds() {
  double seconds = 0;
  for (int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
    rusage usage;
    getrusage(who, &usage);
    seconds += usage.ru_utime.tv_sec + usage.ru_stime.tv_sec +
               (usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
  }
  return seconds;
}

double ResidentMegabytes() {
  double size = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> size >> resident;
  return resident * sysconf(_SC_PAGESIZE) / 1e6;
}

// `work` answers whether it has worked.
template <class Work>
void Measure(benchmark::State& state, Work work) {
  Path("");
  const double before = ProcessorSeconds();
  for (auto _ : state) {
    if (!work()) return state.SkipWithError("failed");
  }
  state.counters["processor_s"] = (ProcessorSeconds() - before) / state.iterations();
}

struct NullCollector : BasePCMCollector {
  HRESULT OnPCM(const void*, int size) override { return bytes += size, S_OK; }
  void OnEndOfStream() override { ended.Signal(); }
  int64_t bytes = 0;
  base::WaitableEvent ended{true, false};
};

void PitchFilter(benchmark::State& state) {
  Measure(state, [] {
    auto pitch = zenmo::Make<PitchTransformFilter>();
    pitch->SetPitch(25);
    auto collector = zenmo::Make<NullCollector>();
    const scoped_refptr<base_classes_port::BaseFilter> filters[] = {
        CreateMediaSourceFromStream(Open("song.wav").get()),
        zenmo::Make<WaveSplitter>(nullptr, nullptr), pitch, collector};
    scoped_refptr<IFilterGraph> graph;
    CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph.ReceiveVoid());
    for (const auto& filter : filters) graph->AddFilter(filter.get(), L"");
    if (FAILED(graph->ConnectDirect(filters[0]->GetPin(0), filters[1]->GetPin(0), nullptr)) ||
        FAILED(graph->ConnectDirect(filters[1]->GetPin(0), pitch->GetPin(0), nullptr)) ||
        FAILED(graph->ConnectDirect(pitch->GetPin(1), collector->GetPin(0), nullptr)) ||
        FAILED(zenmo::Query<IMediaControl>(graph)->Run())) {
      return false;
    }
    collector->ended.Wait();
    return collector->bytes == 120 * 44100 * 4;
  });
}

void Soundstretch(benchmark::State& state) {
  Measure(state, [] {
    return system(
               ("soundstretch " + Path("song.wav") + " /dev/null -pitch=3 2>/dev/null").c_str()) ==
           0;
  });
}

struct JobEvents : zenmo::Implements<IMixStreamEvents> {
  void OnError() override { ended.Signal(); }
  void OnFinish() override { finished = true, ended.Signal(); }
  void OnProgress(float progress) override {
    if (progress > 0.25 && early_megabytes == 0) early_megabytes = ResidentMegabytes();
    if (progress > 0.95 && late_megabytes == 0) late_megabytes = ResidentMegabytes();
  }
  bool finished = false;
  double early_megabytes = 0, late_megabytes = 0;
  base::WaitableEvent ended{true, false};
};

void MixJob(benchmark::State& state) {
  Measure(state, [&] {
    auto events = zenmo::Make<JobEvents>();
    auto mix = zenmo::Make<MixStream>(Open("voice.wav"), 0,
                                      base::FilePath::FromUTF8(Path("mix.m4a")).value(),
                                      120 * kUnitsPerSecond);
    if (!mix->MixStreamToFile(Open("song.mp3").get(), nullptr, events.get())) return false;
    events->ended.Wait();
    state.counters["MB_at_25%"] = events->early_megabytes;
    state.counters["MB_at_95%"] = events->late_megabytes;
    return events->finished;
  });
}

void FfmpegMix(benchmark::State& state) {
  Measure(state, [] {
    return system((kFfmpeg + "-i " + Path("song.mp3") + " -i " + Path("voice.wav") +
                   " -filter_complex '[0]aresample=48000[music];[music][1]amix=normalize=0'"
                   " -c:a aac -b:a 96k " +
                   Path("ffmpeg.m4a"))
                      .c_str()) == 0;
  });
}

BENCHMARK(PitchFilter)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Soundstretch)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(MixJob)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(FfmpegMix)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
