// How long the index of a lyric folder takes: its first scan, and a look-up.
#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>
#include <filesystem>

#include "common/unknown.h"
#include "deferred/include/lyric_config_manager.h"
#include "deferred/include/lyric_loader.h"
#include "deferred/include/lyric_storage.h"
#include "deferred/text/lyric_text.h"
#include "platform/base/files.h"
#include "platform/base/waitable_event.h"

namespace {

// Times a lyric index over a generated folder of 20,000 files, first while it's built and then
// while it answers look-ups by name. Folder writes the files, Host runs the lyric storage on them,
// and Store stands in for the database and counts the records that the scan inserts. Store signals
// when the count reaches the number of files, so both must use this constant. Both benchmarks wait
// for that signal: the first as the end of its work, the second before it starts timing.
constexpr int kFiles = 20'000;

// 500 singers with 40 songs each; the number in the title keeps names unique. 7919 gives "Singer
// 419 - Song 7919".
std::wstring SongName(int n) {
  return L"Singer " + std::to_wstring(n % 500) + L" - Song " + std::to_wstring(n);
}

// KRC files of 50 lines with 8 words each.
class Folder {
 public:
  Folder() {
    std::string folder = (std::filesystem::temp_directory_path() / "lyrics-XXXXXX").string();
    // mkdtemp fills in the X's in place, so it needs a writable string.
    path = base::FilePath::FromUTF8(mkdtemp(folder.data()));
    for (int n = 0; n < kFiles; ++n) {
      // The total, in milliseconds, is 50 lines of 4000, and matches the 200 seconds that
      // Host::Find asks for.
      std::string text = "[id:" + std::to_string(n + 1) + "]\r\n[total:200000]\r\n";
      for (int line = 0; line < 50; ++line) {
        text += "[" + std::to_string(line * 4000) + ",4000]";
        for (int word = 0; word < 8; ++word) {
          // Word times count from the start of their line: word 2 is at 1000, and 8 words of 500
          // fill the 4000.
          text += "<" + std::to_string(word * 500) + ",500,0>" + std::to_string(n * line + word);
        }
        text += "\r\n";
      }
      std::string name = base::FilePath(SongName(n) + L".krc").AsUTF8();
      FILE* file = fopen((path.AsUTF8() + "/" + name).c_str(), "wb");
      std::string payload = lyric::internal::EncodeKrcPayload(text);
      fwrite(payload.data(), 1, payload.size(), file);
      fclose(file);
    }
  }
  ~Folder() { base::DeleteFile(path, true); }
  base::FilePath path;
};

class Store : public zenmo::Implements<lyric::ILyricPersistenceContext> {
 public:
  void Prepare() override {}
  bool Insert(const base::MD5Digest*, const lyric::LyricInfo*) override {
    // The increment is atomic, so just one call sees the full count, whichever threads insert.
    if (++records == kFiles) complete.Signal();
    return true;
  }
  bool Update(const base::MD5Digest*, const lyric::LyricInfo*) override { return true; }
  bool Delete(const base::MD5Digest*) override { return true; }
  void QueryAll(lyric::ILyricInfoPersistenceQueryResponser* responser) override {
    // Reports no stored records, so no Host starts from an earlier one's index.
    responser->OnQueryResult({});
  }
  void DeleteAll() override {}

  std::atomic<int> records = 0;
  base::WaitableEvent complete{true, false};
};

class Notify : public zenmo::Implements<lyric::LyricAutoLoadCompletedNotify> {
 public:
  void OnAutoLoadCompleted(int, int code, lyric::LyricFile*, bool) override {
    // Set before the signal, so that Find reads it after its wait. There is one result, so
    // look-ups mustn't overlap.
    found = code == lyric::kLyricFound;
    answered.Signal();
  }
  bool found = false;
  base::WaitableEvent answered{false, false};
};

class Host {
 public:
  explicit Host(const Folder& folder) {
    storage_.Init(nullptr, store.get(), nullptr, base::NewThreadTaskRunner("first").get(),
                  base::NewThreadTaskRunner("second").get(), nullptr);
    storage_.config()->SetLyricFolder(folder.path.value());
  }
  // Runs while the store and the notify object, which the storage was given, are still members.
  ~Host() { storage_.ShutdownService(); }

  bool Find(const std::wstring& name) {
    lyric::LyricAutoLoadInfo song;
    song.name = name;
    song.duration = base::TimeDelta::FromSeconds(200);
    storage_.lyric_loader()->AutoLoadLyric(song, true, notify_.get());
    notify_->answered.Wait();
    return notify_->found;
  }

  const scoped_refptr<Store> store = zenmo::Make<Store>();

 private:
  const scoped_refptr<Notify> notify_ = zenmo::Make<Notify>();
  lyric::LyricStorage storage_;
};

void FirstScan(benchmark::State& state) {
  // Outside the loop, so writing the files isn't timed; shutting down each Host is.
  Folder folder;
  for (auto _ : state) {
    Host host(folder);
    // Only sets off the scan, so its result is ignored. The wait for the last record ends the
    // work.
    host.Find(L"starts - the scan");
    host.store->complete.Wait();
  }
  state.SetItemsProcessed(state.iterations() * kFiles);
}
BENCHMARK(FirstScan)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

// With the way to the first runner and back.
void FindByName(benchmark::State& state) {
  Folder folder;
  Host host(folder);
  host.Find(L"starts - the scan");
  host.store->complete.Wait();
  int n = 0;
  for (auto _ : state) {
    // 7919 shares no factor with 20,000, so the steps reach every song before one repeats: 7919,
    // 15838, 3757 and so on.
    n = (n + 7919) % kFiles;
    if (!host.Find(SongName(n))) state.SkipWithError("a lyric wasn't found");
  }
}
BENCHMARK(FindByName)->Unit(benchmark::kMicrosecond)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
