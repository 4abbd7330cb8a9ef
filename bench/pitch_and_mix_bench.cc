// Two minutes of stereo at 44,100 Hz: through the pitch filter against soundstretch, and
// with a voice into an M4A file against ffmpeg. "processor_s" is the processor time of all
// threads, or of the other program.
#include <benchmark/benchmark.h>

#include "bench/measures.h"
#include "platform/base/waitable_event.h"
#include "platform/win32/com.h"
#include "playcore/audio/collectors/pcm_collector.h"
#include "playcore/audio/mixing/pitch_transform_filter.h"
#include "playcore/engine/mixing/mix_stream.h"
#include "playcore/formats/wave/wave_splitter.h"
#include "playcore/sources/file_stream.h"
#include "playcore/sources/media_source.h"

namespace {

using namespace bench;
using namespace playcore;

// The first call makes the sounds.
std::string Path(const std::string& name) {
  // This file is made last, and RunFfmpeg aborts on failure, so when it exists the other two do as
  // well.
  if (!std::filesystem::exists(ScratchPath("song.mp3"))) {
    const std::string noise = "-f lavfi -i anoisesrc=c=pink:a=0.3:d=120 -ac 2 -bitexact ";
    RunFfmpeg(noise + "-ar 44100 " + ScratchPath("song.wav"));
    // Without -ar it keeps the noise source's default of 48,000 Hz, so a mix has to bring two
    // rates together.
    RunFfmpeg(noise + ScratchPath("voice.wav"));
    RunFfmpeg("-i " + ScratchPath("song.wav") + " " + ScratchPath("song.mp3"));
  }
  return ScratchPath(name);
}

// Returns a reference that owns the stream. Callers that pass get() of the temporary rely on it
// living to the end of their statement.
scoped_refptr<FileStream> Open(const std::string& name) {
  return FileStream::Open(base::FilePath::FromUTF8(Path(name)));
}

// `work` answers whether it has worked.
template <class Work>
void Measure(benchmark::State& state, Work work) {
  // Called for its side effect: the sounds must be made before the first reading, which would
  // otherwise count ffmpeg's work as a child process.
  Path("");
  const double before = ProcessorSeconds();
  for (auto _ : state) {
    if (!work()) return state.SkipWithError("failed");
  }
  state.counters["processor_s"] = (ProcessorSeconds() - before) / state.iterations();
}

// Ends the chain: counts the bytes, drops them and signals at the end of the stream.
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
    // In the order of the sound's path; the graph gets them all before they are connected.
    const scoped_refptr<base_classes_port::BaseFilter> filters[] = {
        CreateMediaSourceFromStream(Open("song.wav").get()),
        zenmo::Make<WaveSplitter>(nullptr, nullptr), pitch, collector};
    scoped_refptr<IFilterGraph> graph;
    CoCreateInstance(CLSID_FilterGraph, nullptr, IFilterGraph::kIid, graph.ReceiveVoid());
    for (const auto& filter : filters) graph->AddFilter(filter.get(), L"");
    // The order matters: the splitter's pin 0 receives in the first call and sends in the second,
    // so its meaning depends on the first connection being there.
    if (FAILED(graph->ConnectDirect(filters[0]->GetPin(0), filters[1]->GetPin(0), nullptr)) ||
        FAILED(graph->ConnectDirect(filters[1]->GetPin(0), pitch->GetPin(0), nullptr)) ||
        FAILED(graph->ConnectDirect(pitch->GetPin(1), collector->GetPin(0), nullptr)) ||
        FAILED(zenmo::Query<IMediaControl>(graph)->Run())) {
      return false;
    }
    // Run only starts the graph; the sound goes through while this thread waits.
    collector->ended.Wait();
    // 120 seconds of 44,100 frames with 4 bytes each are 21,168,000 bytes, so a filter that
    // changes the length fails here.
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

// An error signals too but leaves `finished` false, so the job's wait ends either way and the
// result tells which it was.
struct JobEvents : zenmo::Implements<IMixStreamEvents> {
  void OnError() override { ended.Signal(); }
  void OnFinish() override { finished = true, ended.Signal(); }
  void OnProgress(float progress) override {
    // Zero means not yet taken, so each reading is made once, at the first report past its mark.
    // The two together show whether memory grows with the length mixed.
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
    // The length given is that of both sounds, 120 seconds.
    auto mix = zenmo::Make<MixStream>(Open("voice.wav"), 0,
                                      base::FilePath::FromUTF8(Path("mix.m4a")).value(),
                                      120 * kUnitsPerSecond);
    // When the job doesn't start, return without waiting for an event.
    if (!mix->MixStreamToFile(Open("song.mp3").get(), nullptr, events.get())) return false;
    events->ended.Wait();
    state.counters["MB_at_25%"] = events->early_megabytes;
    state.counters["MB_at_95%"] = events->late_megabytes;
    return events->finished;
  });
}

void FfmpegMix(benchmark::State& state) {
  Measure(state, [] {
    // The song is brought to the voice's 48,000 Hz first. With normalize=0 amix adds the inputs at
    // full level instead of scaling them down.
    RunFfmpeg("-i " + Path("song.mp3") + " -i " + Path("voice.wav") +
              " -filter_complex '[0]aresample=48000[music];[music][1]amix=normalize=0'"
              " -c:a aac -b:a 96k " +
              Path("ffmpeg.m4a"));
    // RunFfmpeg ends the program on failure, so getting here means success.
    return true;
  });
}

// Wall-clock time for all four, since the work is done largely on other threads or in other
// processes.
BENCHMARK(PitchFilter)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Soundstretch)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(MixJob)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(FfmpegMix)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
