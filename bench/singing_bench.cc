// Sing-along: how late the singer hears the voice, what noise suppression costs beyond the
// bare library, and what monitoring with a real-time recording takes of one core.
#include <benchmark/benchmark.h>
#include <webrtc/modules/audio_processing/include/audio_processing.h>

#include <algorithm>
#include <random>
#include <thread>

#include "bench/measures.h"
#include "platform/sound/wav_file_device.h"
#include "platform/sound/wav_header.h"
#include "playcore/audio/singing/microphone/mic_playback_imp.h"
#include "playcore/engine/singing/singing_control.h"

namespace {

using namespace bench;
using namespace playcore;
using Clock = std::chrono::steady_clock;
using std::chrono::seconds;

// `source` is a filter of ffmpeg.
void SetMicrophone(const std::string& source) {
  // The single quotes keep the filter's brackets and backslash from the shell, so the filter
  // itself must hold no such quote.
  RunFfmpeg("-f lavfi -i '" + source + "' -ac 2 " + ScratchPath("microphone.wav"));
  setenv("ZENMO_MICROPHONE", ("file:" + ScratchPath("microphone.wav")).c_str(), 1);
}

bool EndsInSound(const std::string& wave) {
  // Opened at its end, the file tells its size at once; a missing one gives -1 and counts as
  // silent, like one with only a header. Samples are little-endian, so the last byte is the high
  // one of the last sample: 16,384, or 0x4000, ends in 0x40, and a zero sample in 0.
  std::ifstream file(wave, std::ios::binary | std::ios::ate);
  if (file.tellg() <= std::streamoff{sizeof(sound::WavHeader)}) return false;
  return file.seekg(-1, std::ios::end).get() > 0;
}

// From the moment when the microphone's file turns loud until the device's file does.
void MicrophoneToOutput(benchmark::State& state) {
  // The samples are 0 for 2 seconds and 0.5 from then on. The backslash keeps ffmpeg from taking
  // the comma for the end of the filter.
  SetMicrophone("aevalsrc=gte(t\\,2)/2:s=48000:d=10");
  const std::string heard = ScratchPath("heard.wav");
  for (auto _ : state) {
    // Otherwise the loud end of the last round's file would be taken for this round's sound.
    std::filesystem::remove(heard);
    sound::SetDefaultPcmDevice(
        std::make_shared<sound::WavFileDevice>(base::FilePath::FromUTF8(heard)));
    const std::unique_ptr<MicPlayback> engine = MicPlayback::Create();
    engine->Init(false, false, false);
    engine->SetPlaybackMode(kSoftwareMonitoring);
    // Noted before Start, so any time the engine takes to start is part of the delay.
    const auto loud = Clock::now() + seconds(2);
    if (!engine->Start()) return state.SkipWithError("no microphone");
    std::this_thread::sleep_until(loud);
    // Looking once a millisecond limits how fine the result can be. Five seconds after the sound
    // was due the benchmark gives up.
    while (!EndsInSound(heard)) {
      if (Clock::now() > loud + seconds(5)) return state.SkipWithError("no sound");
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    state.SetIterationTime(std::chrono::duration<double>(Clock::now() - loud).count());
  }
  sound::SetDefaultPcmDevice(nullptr);
}

// `work` gets blocks of 10 ms of stereo noise at 48,000 Hz.
template <class Work>
void MeasureBlocks(benchmark::State& state, Work work) {
  std::minstd_rand random;
  // 100 blocks of 960 samples, 480 for each of two channels, make one second.
  std::vector<int16_t> noise(100 * 960);
  // The cast comes before the subtraction, since an unsigned result would wrap below zero. The
  // samples lie between -4,000 and 3,999.
  for (int16_t& sample : noise) sample = static_cast<int>(random() % 8000) - 4000;
  int block = 0;
  // The remainder is taken first: block 101 begins at sample 960, and the noise repeats after 100
  // blocks.
  for (auto _ : state) work(&noise[block++ % 100 * 960]);
}

void CapturedBlock(benchmark::State& state) {
  struct Meter : IVolumeCallback {
    void OnVolumeLevel(int level) override { benchmark::DoNotOptimize(level); }
  } meter;
  MicPlaybackImp engine;
  // Suppression is on here as in BareSuppression, and both get the same noise, so the difference
  // between them is what the engine adds.
  engine.EnableNS(true);
  engine.SetVolume(80);
  engine.SetVolumeCallback(&meter);
  MeasureBlocks(state,
                [&](auto* block) { engine.RecordedDataIsAvailable(block, 480, 2, 48000, 10); });
}

void BareSuppression(benchmark::State& state) {
  const std::unique_ptr<webrtc::AudioProcessing> module(webrtc::AudioProcessing::Create());
  module->noise_suppression()->Enable(true);
  webrtc::AudioFrame frame;
  MeasureBlocks(state, [&](auto* block) {
    // UpdateFrame copies the block and ProcessStream changes only the frame, so the noise is still
    // as it was made when its turn comes again.
    frame.UpdateFrame(1, 0, block, 480, 48000, frame.kNormalSpeech, frame.kVadUnknown, 2);
    if (module->ProcessStream(&frame) != 0) state.SkipWithError("refused");
  });
}

// Without music, the voice is encoded as it comes once 15 seconds of it wait.
void MonitorAndRecord(benchmark::State& state) {
  SetMicrophone("anoisesrc=c=pink:a=0.3:d=60");
  for (auto _ : state) {
    SingingControl control(nullptr, nullptr);
    control.EnableNS(true);
    control.StartMicPlayBack();
    control.StartRecoder(base::FilePath::FromUTF8(ScratchPath("take.m4a")).value().c_str(), true);
    // Two seconds past the 15 that must wait, so encoding is under way when the measurement
    // begins. It ends at 27 seconds, well within the 60 of noise.
    std::this_thread::sleep_for(seconds(17));
    state.counters["MB_at_17s"] = ResidentMegabytes();
    // This thread sleeps meanwhile, so the time is that of the others: 0.5 seconds in 10 make 5
    // percent.
    const double used = ProcessorSecondsOf([] { std::this_thread::sleep_for(seconds(10)); });
    state.counters["MB_at_27s"] = ResidentMegabytes();
    state.counters["percent_of_a_core"] = used / 10 * 100;
  }
  // Looked at after the loop, when control is gone. A missing file makes file_size throw.
  if (std::filesystem::file_size(ScratchPath("take.m4a")) == 0) state.SkipWithError("no file");
}

// What the machine charges for three threads that only wake every 10 ms, as those above do.
void WakingAlone(benchmark::State& state) {
  auto wake = [] {
    for (int i = 0; i < 500; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  };
  for (auto _ : state) {
    // The threads are joined at the end of the lambda, so all their time is counted. 500 sleeps of
    // 10 ms make the 5 seconds of the divisor below.
    const double used = ProcessorSecondsOf([&] { std::jthread a(wake), b(wake), c(wake); });
    state.counters["percent_of_a_core"] = used / 5 * 100;
  }
}

BENCHMARK(MicrophoneToOutput)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(CapturedBlock)->Unit(benchmark::kMicrosecond);
BENCHMARK(BareSuppression)->Unit(benchmark::kMicrosecond);
BENCHMARK(MonitorAndRecord)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(WakingAlone)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace

int main(int argc, char** argv) {
  // Set before any benchmark runs, so that it holds for each engine they make.
  setenv("ZENMO_SOUND", "null", 1);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
