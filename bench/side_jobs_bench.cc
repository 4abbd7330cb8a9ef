// Conversion, extraction and fingerprints. "of_ffmpeg" and "of_kissfft" are ratios of
// processor time: to ffmpeg without its start, and to as many bare transforms.
#include <benchmark/benchmark.h>
#include <kiss_fft.h>

#include <functional>
#include <random>
#include <vector>

#include "bench/measures.h"
#include "platform/base/encodings.h"
#include "playcore/include/fingerprints.h"
#include "playcore/include/m4a_convert.h"
#include "playcore/include/sync_extractor.h"
#include "playcore/sources/file_stream.h"

namespace {

using namespace bench;

constexpr int kRate = 44100;

// The file's name holds only the length, so one length must go with one rate and channel count.
// Here 1, 120 and 600 seconds go with 44,100 Hz stereo, and 3,600 with 8,000 Hz mono. A file that
// exists is used again as it is.
std::string NoiseFile(int seconds, int rate, int channels) {
  const std::string path = ScratchPath(std::to_string(seconds) + ".flac");
  if (std::filesystem::exists(path)) return path;
  RunFfmpeg("-f lavfi -i anoisesrc=c=pink:a=0.3:d=" + std::to_string(seconds) + ":r=" +
            std::to_string(rate) + " -ac " + std::to_string(channels) + " -sample_fmt s16 " + path);
  return path;
}

double FfmpegSeconds(const std::string& source, const std::string& output) {
  const std::string input = "-threads 1 -i " + source;
  return ProcessorSecondsOf([&] { RunFfmpeg(input + " " + output); }) -
         ProcessorSecondsOf([&] { RunFfmpeg(input + " -t 0.1 " + output); });
}

// Notes the resident memory early and late in a job.
void NoteMemory(benchmark::State& state, double progress) {
  // Only the first report in each range is kept. Of 0.2, 0.3, 0.6 and 0.96, the second sets the
  // counter for 25% and the last the one for 95%.
  const char* name = progress > 0.95 ? "MB_at_95%" : "MB_at_25%";
  if (progress > 0.25 && !state.counters.contains(name)) state.counters[name] = ResidentMegabytes();
}

struct ConversionEvents : zenmo::Implements<IM4aConvertSink> {
  explicit ConversionEvents(benchmark::State& state) : state(state) {}
  // A failed job ends the program, so it can't pass for a fast one.
  void OnFailed() override { abort(); }
  void OnFinished() override {}
  void OnProgress(float fraction) override { NoteMemory(state, fraction); }
  benchmark::State& state;
};

// As the converter's release waits, a measurement around this call covers the whole job, and the
// sink's reference to state stays valid throughout.
void Convert(benchmark::State& state, const std::string& source) {
  scoped_refptr<IM4aConvert> converter;  // its release waits
  CreateM4aConvert(converter.Receive());
  converter->Convert(base::UTF8ToWide(source).c_str(),
                     base::UTF8ToWide(ScratchPath("ours.m4a")).c_str(), nullptr,
                     zenmo::Make<ConversionEvents>(state).get());
}

struct PcmSink : zenmo::Implements<ISyncExtractorSink> {
  bool OnData(const void* pcm, int bytes, int, int, int, bool) override {
    // The samples have 16 bits, as Extract asks for, and the count covers all channels: 4,096
    // bytes are 2,048 samples, or 1,024 for each side of stereo.
    use(static_cast<const int16_t*>(pcm), bytes / 2);
    return true;
  }
  std::function<void(const int16_t*, int)> use;
};

void Extract(const std::string& source, int rate, int channels, decltype(PcmSink::use) use) {
  scoped_refptr<ISyncExtractor> extractor;
  CreateSyncAudioInformationExtractor(extractor.Receive());
  const auto sink = zenmo::Make<PcmSink>();
  sink->use = std::move(use);
  // The order matters: opening, then the format, then the run, each tried only if the one before
  // succeeded. A failure of any ends the program.
  if (!extractor->Open(playcore::FileStream::Open(base::FilePath::FromUTF8(source)).get()) ||
      FAILED(extractor->SetOutputFormat(rate, 16, channels, false)) ||
      !extractor->Run(-1, -1, sink.get())) {
    abort();
  }
}

// Like ffmpeg's start, the loading of the codec library is left out.
void LoadCodecs() {
  Extract(NoiseFile(1, kRate, 2), kRate, 2, [](auto...) {});
}

void ConversionOfTwoMinutes(benchmark::State& state) {
  const std::string source = NoiseFile(120, kRate, 2);
  LoadCodecs();
  for (auto _ : state) {
    // Set anew rather than summed, which fits the single iteration that Once asks for.
    state.counters["of_ffmpeg"] =
        ProcessorSecondsOf([&] { Convert(state, source); }) /
        FfmpegSeconds(source, "-c:a aac -b:a 96k " + ScratchPath("theirs.m4a"));
  }
}

void ExtractionOfTenMinutes(benchmark::State& state) {
  const std::string source = NoiseFile(600, kRate, 2);
  LoadCodecs();
  double ours = 0, theirs = 0;
  for (auto _ : state) {
    ours += ProcessorSecondsOf([&] { Extract(source, kRate, 2, [](auto...) {}); });
    theirs += FfmpegSeconds(source, "-f null -");
  }
  state.counters["of_ffmpeg"] = ours / theirs;
}

// The plan and the buffers are made outside the measured part. The transform does the same
// arithmetic whatever the input is, so constant samples will do.
double KissfftSeconds(int transforms) {
  const kiss_fft_cfg fft = kiss_fft_alloc(2048, 0, nullptr, nullptr);
  std::vector<kiss_fft_cpx> in(2048, {1, 0}), out(2048);
  const double seconds = ProcessorSecondsOf([&] {
    for (int i = 0; i < transforms; ++i) kiss_fft(fft, in.data(), out.data());
  });
  kiss_fft_free(fft);
  return seconds;
}

// Both kinds, fed with pieces of mono sound.
struct Fingerprinters {
  ~Fingerprinters() {
    DestroyAFprinter(landmarks);
    DestroyPhpAFprinter(band_energies);
  }
  void FeedLandmarks(const std::vector<int16_t>& pcm) {
    // This call takes the room in bytes, 4 * 262,144 = 1,048,576, while the one for band energies
    // takes it as a count of numbers, 262,144.
    int bytes = 4 * out.size();
    ComputeAFprints(landmarks, pcm.data(), pcm.size(), out.data(), &bytes);
  }
  void FeedBandEnergies(std::vector<int16_t>& pcm, int rate) {
    uint32_t count = out.size();
    if (!CalPhpAFprints(band_energies, pcm.data(), pcm.size(), 1, rate, out.data(), &count))
      abort();
  }
  AFprinter* const landmarks = CreateAFprinter();
  PhpAFprinter* const band_energies = CreatePhpAFprinter();
  std::vector<uint32_t> out = std::vector<uint32_t>(1 << 18);
};

void Fingerprints(benchmark::State& state, bool landmarks) {
  constexpr int kSeconds = 120;
  std::vector<int16_t> pcm(kSeconds * kRate);
  // The generator has its default seed, so each run gets the same samples.
  std::ranges::generate(pcm, std::mt19937());
  Fingerprinters printers;
  for (auto _ : state) {
    const double seconds = ProcessorSecondsOf(
        [&] { landmarks ? printers.FeedLandmarks(pcm) : printers.FeedBandEnergies(pcm, kRate); });
    state.counters["times_real_time"] = kSeconds / seconds;
    // For 120 seconds this is one transform for each 256 samples at 44,100 a second, 20,671 after
    // rounding down, or one for each 64 samples at 5,512 a second, 10,335.
    state.counters["of_kissfft"] =
        seconds / KissfftSeconds(landmarks ? kSeconds * kRate / 256 : kSeconds * 5512 / 64);
  }
}

// An hour, at a low rate for a short benchmark.
constexpr int kHour = 3600, kLowRate = 8000;

// The result is in the counters that NoteMemory sets. The time shown includes making the noise
// file if it isn't there yet.
void MemoryOfAConversion(benchmark::State& state) {
  for (auto _ : state) Convert(state, NoiseFile(kHour, kLowRate, 1));
}

void MemoryOfExtractionAndFingerprints(benchmark::State& state) {
  Fingerprinters printers;
  std::vector<int16_t> piece;
  double samples = 0;
  for (auto _ : state) {
    Extract(NoiseFile(kHour, kLowRate, 1), kLowRate, 1, [&](const int16_t* pcm, int count) {
      piece.insert(piece.end(), pcm, pcm + count);
      // Sound is gathered until there are 10 seconds, 80,000 samples, and then goes to both
      // fingerprinters. A shorter rest at the end is not fed.
      if (piece.size() < 10 * kLowRate) return;
      printers.FeedLandmarks(piece);
      printers.FeedBandEnergies(piece, kLowRate);
      // samples is a double, so the divisions keep their fractions: 14,400,000 samples / 8,000 /
      // 3,600 = 0.5 of the hour.
      NoteMemory(state, (samples += piece.size()) / kLowRate / kHour);
      // Clearing keeps the vector's capacity, so later pieces add little to the memory that is
      // being watched.
      piece.clear();
    });
  }
}

void Once(benchmark::internal::Benchmark* run) { run->Iterations(1)->Unit(benchmark::kSecond); }

BENCHMARK(ConversionOfTwoMinutes)->Apply(Once);
BENCHMARK(ExtractionOfTenMinutes)->Iterations(8)->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(Fingerprints, landmarks, true)->Apply(Once);
BENCHMARK_CAPTURE(Fingerprints, band_energies, false)->Apply(Once);
BENCHMARK(MemoryOfAConversion)->Apply(Once);
BENCHMARK(MemoryOfExtractionAndFingerprints)->Apply(Once);

}  // namespace

BENCHMARK_MAIN();
