// The thread and the caches behind packed RAR entries, and aborts of long work.
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>

#include <ctime>
#include <future>
#include <thread>

#include "tests/playcore/archives/complex_file_host.h"
#include "tests/support/threads.h"
#include "tests/support/waiting.h"

namespace test {
namespace {

using playcore::RarKind;

bool IsUnpacking() { return HasThread("rar_extract_thread"); }

// Whether opening the first track finds all its bytes without a thread.
bool IsCached(const std::string& path) {
  WaitUntil([] { return !IsUnpacking(); });  // a joined one may still be listed
  const auto stream = OpenTrack(path, 0);
  return stream && !IsUnpacking();
}

std::string Album(const std::string& name, const std::string& song) {
  return RarFile(name + ".rar", RarKind::kVersion29, {{"01.wav", song}});
}

TEST(Unpacking, KeepsTheLastFiveSongsApart) {
  std::vector<std::string> albums;
  for (int i = 0; i < 6; ++i) {
    albums.push_back(Album("album" + std::to_string(i), Noise(200'000, i + 1)));
    EXPECT_FALSE(IsCached(albums[i]));
    EXPECT_TRUE(ReadToEnd(OpenTrack(albums[i], 0)) == Noise(200'000, i + 1));
  }
  EXPECT_TRUE(IsCached(albums[1]));
  EXPECT_TRUE(ReadToEnd(OpenTrack(albums[1], 0)) == Noise(200'000, 2));
  EXPECT_FALSE(IsCached(albums[0]));
  EXPECT_EQ(ReadToEnd(OpenTrack(Album("album5", "another"), 0)), "another");
}

TEST(Unpacking, ServesTwoStreamsOfOneSongAsFastAsTheyRead) {
#ifdef ZENMO_SANITIZED
  const std::string song = Noise(1'000'000);
#else
  const std::string song = Noise(20'000'000);  // 30 seconds of pauses
#endif
  const std::string path = Album("twice", song);
  const auto start = base::TimeTicks::Now();
  auto other = std::async(std::launch::async, [&] { return ReadToEnd(OpenTrack(path, 0)); });
  EXPECT_TRUE(ReadToEnd(OpenTrack(path, 0)) == song);
  EXPECT_TRUE(other.get() == song);
  EXPECT_LT((base::TimeTicks::Now() - start).InMilliseconds(), 25'000);
}

// A solid archive whose track 0 takes a while to reach. Packing is slow, so one entry is copied:
// from any place in it to the same place in its twin.
std::string SongBehind40Megabytes(RarKind kind) {
  const playcore::RarMember text = {"a.txt", Noise(100'000)}, song = {"b.wav", "song"};
  std::string bytes = MakeRar(kind, {text, text, text, song});
  const size_t entry_size = bytes.size() - MakeRar(kind, {text, text, song}).size();
  const size_t middle = bytes.size() / 2;
  std::string copies;
  for (int i = 0; i < 400; ++i) copies.append(bytes, middle, entry_size);
  return WriteFile("solid.rar", bytes.insert(middle, copies));
}

TEST(Unpacking, EndsAWaitAtAnAbortAndAtTheRelease) {
  IdlePlayer idle_player;
  for (RarKind kind : {RarKind::kSolid, RarKind::kRar5Solid}) {
    const std::string path = SongBehind40Megabytes(kind);
    const std::clock_t start = std::clock();
    auto stream = OpenTrack(path, 0);
    auto read = std::async(std::launch::async, [&] {
      char byte;
      return stream->Read(&byte, 1, nullptr);
    });
    while (std::clock() - start < CLOCKS_PER_SEC / 100 &&
           read.wait_for(std::chrono::milliseconds(1)) == std::future_status::timeout) {
    }
    const auto aborted_at = base::TimeTicks::Now();
    stream->Abort();
    const HRESULT result = read.get();
    const std::clock_t before_release = std::clock();
    stream = nullptr;
    const std::clock_t release = std::clock() - before_release;
    EXPECT_LT((base::TimeTicks::Now() - aborted_at).InMilliseconds(), 5000);
    // Processor time, which a busy machine doesn't stretch.
    EXPECT_LT(release, CLOCKS_PER_SEC / 10);
    // Unless this thread was kept from running until the song had come.
    EXPECT_TRUE(result == S_FALSE || before_release - start > CLOCKS_PER_SEC / 20) << result;
    EXPECT_EQ(ReadToEnd(OpenTrack(path, 0)), "song");
  }
}

TEST(Unpacking, SkipsAndWaitsForNothingWhileAborted) {
  const std::string song = Noise(2'000'000);
  for (const std::string& path : {ZipFile("a.zip", "-1", {{"a.wav", song}}), Album("a", song)}) {
    const auto stream = OpenTrack(path, 0);
    stream->Abort();
    EXPECT_EQ(stream->Seek(1'999'000), E_FAIL) << path;
    stream->ClearAbort();
    EXPECT_TRUE(ReadToEnd(stream) == song);
  }
}

// On a thread with a view of the mounts of its own, in which the temporary folder holds 1 MB.
class SmallTemporaryFolder : public testing::Test {
 protected:
  void Within(const std::function<void()>& work) {
    std::filesystem::create_directory(folder_);
    std::thread([&] {
      if (unshare(CLONE_NEWNS) != 0 || mount("", "/", "", MS_REC | MS_PRIVATE, nullptr) != 0 ||
          mount("tmpfs", folder_.c_str(), "tmpfs", 0, "size=1m") != 0) {
        GTEST_SKIP() << "mounting needs root";
      }
      const std::string before = std::filesystem::temp_directory_path();
      setenv("TMPDIR", folder_.c_str(), 1);
      work();
      setenv("TMPDIR", before.c_str(), 1);
    }).join();
  }

  const std::string folder_ = PathForMedia("small");
};

TEST_F(SmallTemporaryFolder, GivesUpIdleCachesAndThenRefuses) {
  const std::string first = Album("first", Noise(700'000, 1));
  const std::string second = Album("second", Noise(700'000, 2));
  Within([&] {
    auto stream = OpenTrack(first, 0);
    EXPECT_TRUE(ReadToEnd(stream));
    EXPECT_TRUE(std::filesystem::is_empty(folder_));
    EXPECT_FALSE(OpenTrack(second, 0));
    stream = nullptr;
    EXPECT_TRUE(ReadToEnd(OpenTrack(second, 0)) == Noise(700'000, 2));
  });
}

TEST_F(SmallTemporaryFolder, FailsAReadWhenItFillsUpLater) {
  // Far more than the unpacking gives while nobody waits for it.
  const std::string path = Album("late", Noise(1'000'000));
  Within([&] {
    const auto stream = OpenTrack(path, 0);
    ASSERT_TRUE(stream);
    std::ofstream(folder_ + "/filler") << std::string(1 << 20, 'f');
    const bool was_in_time = std::filesystem::file_size(folder_ + "/filler") > 100'000;
    EXPECT_FALSE(was_in_time && ReadToEnd(stream));
  });
}

}  // namespace
}  // namespace test
