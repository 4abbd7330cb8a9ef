// Reading a song of 100 MB out of an archive. "of_unzip" and "of_unar" are ratios of processor
// time; "MB_grown" is the resident memory near the song's end against that before its open.
#include <benchmark/benchmark.h>

#include <chrono>
#include <random>
#include <thread>
#include <vector>

#include "bench/measures.h"
#include "platform/base/encodings.h"
#include "platform/base/ref_counted.h"
#include "playcore/include/complex_file.h"
#include "playcore/sources/archive/testing/rar_packer.h"

namespace {

using namespace bench;
using playcore::RarKind;

// Measures reading an archived song through the program's own stream against an outside unpacker.
// Each benchmark packs the bytes from Song() into a scratch archive with Zip or Rar and then gets
// a stream from Open. ReadAgainst reads that stream from end to end and divides its processor time
// by that of the other program. The remaining two time a seek to the last byte of a stored entry,
// and how fast a stream busy with a long seek can be aborted and released.
constexpr int64_t kSongSize = 100'000'000;

void Run(const std::string& command) {
  if (system(command.c_str()) != 0) abort();
}

// Deflates to about three quarters.
std::string Song() {
  std::minstd_rand random;
  std::string bytes(kSongSize, '\0');
  // Even bytes take eight random bits and odd ones three, so a pair carries 11 bits of 16 and no
  // packer can get far below 69%. The generator keeps its default seed, so every run packs the
  // same song.
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = i % 2 ? random() % 8 : random();
  return bytes;
}

std::string Zip(const std::string& level) {
  // The temporary stream closes at the end of this statement, so the whole song is on disk before
  // zip reads it.
  std::ofstream(ScratchPath("a.wav"), std::ios::binary) << Song();
  const std::string path = ScratchPath(level + ".zip");
  Run("zip -q -j -" + level + " " + path + " " + ScratchPath("a.wav"));
  return path;
}

std::string Rar(RarKind kind) {
  const std::string path = ScratchPath("a.rar");
  std::ofstream(path, std::ios::binary) << playcore::MakeRar(kind, {{"a.wav", Song()}});
  return path;
}

scoped_refptr<ISourceStream> Open(const std::string& path) {
  scoped_refptr<ISourceStream> stream;
  if (FAILED(CreateCompressSourceStream(base::UTF8ToWide(path).c_str(), 0, stream.Receive()))) {
    abort();
  }
  return stream;
}

void ReadAgainst(benchmark::State& state, const std::string& path, const std::string& program,
                 const std::string& options) {
  std::vector<char> piece(100'000);
  double ours = 0;
  for (auto _ : state) {
    const double memory = ResidentMegabytes();
    ours += ProcessorSecondsOf([&] {
      const auto stream = Open(path);
      // 1000 reads of 100,000 bytes make up the song exactly, so each one must be filled and a
      // short read at the end can't occur.
      for (int64_t done = 0; done < kSongSize; done += piece.size()) {
        if (stream->Read(piece.data(), piece.size(), nullptr) != S_OK) abort();
      }
      // Taken while the stream is still open, so that what it holds counts as growth.
      state.counters["MB_grown"] = ResidentMegabytes() - memory;
    });
  }
  const std::string command = program + " " + options + " " + path + " > /dev/null";
  // The command runs once while `ours` sums over all iterations, so the ratio relies on the single
  // iteration that Once sets.
  state.counters["of_" + program] = ours / ProcessorSecondsOf([&] { Run(command); });
}

void DeflatedEntry(benchmark::State& state) { ReadAgainst(state, Zip("1"), "unzip", "-p"); }

void PackedRarEntry(benchmark::State& state, RarKind kind) {
  ReadAgainst(state, Rar(kind), "unar", "-q -o -");
}

void SeekToTheEndOfAStoredEntry(benchmark::State& state, bool is_zip) {
  const auto stream = Open(is_zip ? Zip("0") : Rar(RarKind::kStored));
  for (auto _ : state) {
    char byte;
    if (stream->Seek(kSongSize - 1) != S_OK || stream->Read(&byte, 1, nullptr) != S_OK) abort();
  }
}

void AbortAndReleaseAWaitingStream(benchmark::State& state) {
  const std::string path = Rar(RarKind::kVersion29);
  for (auto _ : state) {
    auto stream = Open(path);
    std::thread seeker([&] { stream->Seek(kSongSize); });
    // Gives the other thread time to get well into its seek; the pause stays out of the reported
    // time.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    const auto start = std::chrono::steady_clock::now();
    stream->Abort();
    // The thread uses `stream` by reference, so it must be joined before the pointer is cleared.
    seeker.join();
    stream = nullptr;
    state.SetIterationTime(
        std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
}

// A second run would find the cache.
void Once(benchmark::internal::Benchmark* benchmark) {
  benchmark->Iterations(1)->Unit(benchmark::kMillisecond);
}

BENCHMARK(DeflatedEntry)->Apply(Once);
BENCHMARK_CAPTURE(PackedRarEntry, version_20, RarKind::kVersion20)->Apply(Once);
BENCHMARK_CAPTURE(PackedRarEntry, version_29, RarKind::kVersion29)->Apply(Once);
BENCHMARK_CAPTURE(PackedRarEntry, rar_5, RarKind::kRar5)->Apply(Once);
BENCHMARK_CAPTURE(SeekToTheEndOfAStoredEntry, zip, true)->Apply(Once);
BENCHMARK_CAPTURE(SeekToTheEndOfAStoredEntry, rar, false)->Apply(Once);
BENCHMARK(AbortAndReleaseAWaitingStream)->Apply(Once)->UseManualTime();

}  // namespace

BENCHMARK_MAIN();
