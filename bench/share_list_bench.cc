// Checking and loading the song database, against the program sqlcipher.
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <filesystem>
#include <optional>
#include <semaphore>

#include "bench/measures.h"
#include "peerhost/share_list/net_share_list.h"
#include "peerhost/share_list/shared_file_table.h"
#include "peerhost/testing/song_database.h"
#include "platform/base/thread.h"

namespace {

using namespace bench;

constexpr int kRows = 100'000;

// Adds the processor time up to the table that answers the core. How many rows came.
size_t Load(double* seconds) {
  *seconds -= ProcessorSeconds(RUSAGE_SELF);
  std::optional<NetShareList> list;
  SharedFileTable table;
  size_t rows = 0;
  std::binary_semaphore loaded(0);
  base::Thread thread("listener");
  thread.Start();
  // The list is made, loaded and later reset on the listener's loop. RUSAGE_SELF covers all
  // threads of the process, so the work there counts although this one only waits.
  thread.task_runner()->PostTask(FROM_HERE, [&] {
    list.emplace().set_on_loaded([&](const std::vector<ShareFile>& files) {
      table.Replace(files);
      rows = files.size();
      // Released last, so that rows and table are complete when the waiting thread goes on.
      loaded.release();
    });
    list->OpenDatabase();
  });
  loaded.acquire();
  *seconds += ProcessorSeconds(RUSAGE_SELF);
  // Taking the list down comes after the second reading of the clock and isn't counted.
  thread.task_runner()->PostTask(FROM_HERE, [&] { list.reset(); });
  thread.Stop();
  return rows;
}

// The counters are processor time.
void CheckAndLoad(benchmark::State& state) {
  char folder[] = "/tmp/share-list-bench-XXXXXX";
  if (!mkdtemp(folder)) return state.SkipWithError("no folder for the database");
  // Set before the database or the list is made, since this variable names the base folder for a
  // user's data.
  setenv("XDG_DATA_HOME", folder, 1);
  const transfer::SongDatabase database(static_cast<int>(state.range(0)));
  database.AddSongs(1, kRows, "");
  database.Run(
      R"(UPDATE ShareFileItems SET FileName='/home/user/Music/歌手 - Title ' || id || '.mp3',
      FileNamePure='歌手 - Title ' || id || '.mp3', Artist='歌手', Album='An album', Format='mp3',
      SongName='Title ' || id, TrackNumber='3', TrackTotal='12', Genre='Pop', RecordedDate='2016')");

  double ours = 0;
  double theirs = 0;
  for (auto _ : state) {
    if (Load(&ours) != kRows) state.SkipWithError("rows are missing");
    // RUSAGE_CHILDREN grows only when a child has ended and been waited for, so the difference
    // over a run is the time of the program, its start included.
    theirs -= ProcessorSeconds(RUSAGE_CHILDREN);
    database.Run("PRAGMA Integrity_Check; SELECT * FROM ShareFileItems");
    theirs += ProcessorSeconds(RUSAGE_CHILDREN);
  }
  state.counters["ours_ms"] = 1000 * ours / state.iterations();
  state.counters["sqlcipher_ms"] = 1000 * theirs / state.iterations();
  // Taken from the sums of all rounds: 300 ms of ours against 600 ms give 0.5.
  state.counters["ratio"] = ours / theirs;
  std::filesystem::remove_all(folder);
}
BENCHMARK(CheckAndLoad)
    ->ArgName("page")
    ->Arg(1024)
    ->Arg(4096)
    ->Iterations(3)
    ->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
