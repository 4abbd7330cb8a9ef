// Lyrics that lie on the user's disk.
#include <filesystem>

#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "tests/deferred/lyric_host.h"

namespace {

constexpr base::TimeDelta Ms(int64_t ms) { return base::TimeDelta::FromMilliseconds(ms); }

struct Added {
  bool ok = false;
  base::MD5Digest path_digest = {};
};
class AddNotify : public zenmo::Implements<lyric::ILyricAddedNotify> {
 public:
  void OnLyricAdded(bool added, const base::MD5Digest& digest) override {
    answers.Put({added, digest});
  }
  Mailbox<Added> answers;
};

class DeleteNotify : public zenmo::Implements<lyric::ILyricDeletedNotify> {
 public:
  void OnLyricDeleted(bool deleted, const base::MD5Digest& digest,
                      const base::FilePath& path) override {
    EXPECT_TRUE(deleted);
    answers.Put(path);
  }
  Mailbox<base::FilePath> answers;
};

class FoundNotify : public zenmo::Implements<lyric::ILocalLyricsFoundNotify> {
 public:
  void OnLyricsFound(const std::vector<scoped_refptr<lyric::LyricFile>>& files) override {
    std::vector<std::wstring> names;
    for (const auto& file : files) names.push_back(file->GetPath().BaseName().value());
    answers.Put(names);
  }
  Mailbox<std::vector<std::wstring>> answers;
};

// Runs its tasks when the test says so, on the test's thread.
class HeldRunner : public base::SequencedTaskRunner {
 public:
  // The delay is ignored: a task waits for RunOne, however long it was to be delayed.
  bool PostDelayedTask(const tracked_objects::Location&, const base::Closure& task,
                       base::TimeDelta) override {
    tasks_.Put(task);
    return true;
  }
  bool RunsTasksOnCurrentThread() const override { return false; }
  // Drops the held tasks without running them, which also releases what they hold on to.
  void Stop() override { tasks_.TakeAll(); }

  // Waits for a task if none has been posted yet. It runs after Take has released the mailbox's
  // lock, so the task itself may post another one.
  void RunOne() { tasks_.Take()(); }

 private:
  Mailbox<base::Closure> tasks_;
};

std::shared_ptr<lyric::LyricInfo> Record(const std::wstring& path, int id) {
  auto record = std::make_shared<lyric::LyricInfo>();
  // Hashes the path as it is spelled, whereas the library makes its key from the upper-case path.
  // A record therefore shares its key with a file added later just when its path is upper case
  // already, as OTHER.KRC is.
  record->path_digest = HashOf(base::FilePath(path).AsUTF8());
  record->path = base::FilePath(path);
  record->lyric_id = id;
  // Both times are now, so a record counts as fresh and recently checked unless the test sets them
  // back.
  record->last_used_time = record->last_checked_time = base::Time::Now();
  return record;
}

class StoredLyrics : public LyricHostTest {
 protected:
  bool Add(const base::FilePath& path) {
    auto notify = zenmo::Make<AddNotify>();
    storage_->lyric_loader()->GetLocalManager()->AsyncAddLyric(path, notify.get());
    return notify->answers.Take().ok;
  }
};

TEST_F(StoredLyrics, ScansTheFolderAndFindsTheSong) {
  const std::wstring hash = L"00112233445566778899aabbccddeeff";
  WriteFile(
      L"Singer A - Title-" + hash + L"-1234-000001F4.krc",
      PackKrc("\xEF\xBB\xBF[id:$000004D2]\r\n[total:201500]\r\n[offset:500]\r\n[0,9]<0,9,0>a"));
  WriteFile(L"deep/Singer A - Long-" + hash.substr(2) + L"00-5-00000000.krc",
            PackKrc("[id:$00000005]\n[total:201001]\n"));
  Init();
  // The first look-up finds an empty index, and starts the scan.
  EXPECT_EQ(Load({.name = L"Singer A - Title"}, true).code, lyric::kNoLyric);
  // Keyed by id, because the order in which a scan meets the two files isn't fixed.
  std::map<int, lyric::LyricInfo> records;
  for (int i = 0; i < 2; ++i) {
    lyric::LyricInfo record = lyric_store_->inserted.Take();
    records[record.lyric_id] = record;
  }
  EXPECT_EQ(records[1234].title, L"Title");
  EXPECT_EQ(records[1234].singers, std::vector<std::wstring>{L"Singer A"});
  EXPECT_EQ(base::MD5DigestToBase16(records[1234].song_hash), base::WideToUTF8(hash));
  EXPECT_EQ(records[1234].offset, Ms(500));
  EXPECT_EQ(records[1234].path.value(), L"Singer A - Title-" + hash + L"-1234-000001F4.krc");
  // A file directly in the lyric folder is stored under its bare name, as the line above shows;
  // one in a subfolder keeps its absolute path.
  EXPECT_TRUE(records[5].path.IsAbsolute());

  // The singer may be one of several, and case doesn't count. The duration must fit as well:
  // 201,500 ms less the offset of 500 is 201,000, which is 1,000 away from the 200,000 asked for
  // and still accepted. The other file has 201,001 and no offset, so it is 1,001 away and missed
  // below.
  Loaded loaded = Load({.name = L"Singer B - Singer A - tItle", .duration = Ms(200'000)}, true);
  EXPECT_EQ(loaded.code, lyric::kLyricFound);
  EXPECT_TRUE(loaded.locally);
  EXPECT_EQ(loaded.file->GetLyricId(), 1234);
  EXPECT_EQ(loaded.file->GetOffset(), Ms(500));
  EXPECT_EQ(loaded.file->GetPath(), folder_.Append(records[1234].path));

  const struct {
    const char* what;
    lyric::LyricAutoLoadInfo song;
  } misses[] = {
      {"a millisecond too long", {.name = L"Singer A - Long", .duration = Ms(200'000)}},
      {"another singer", {.name = L"Singer X - Title"}},
      {"a name without a title", {.name = L"Title"}},
  };
  for (const auto& miss : misses) {
    SCOPED_TRACE(miss.what);
    EXPECT_EQ(Load(miss.song, true).code, lyric::kNoLyric);
  }
}

TEST_F(StoredLyrics, TheScanWaitsForASlowStore) {
  // Until the store has answered, a load finds nothing and an added file is refused, since the
  // index isn't filled yet.
  lyric_store_->is_slow = true;
  Init();
  const lyric::LyricAutoLoadInfo song = {.name = L"A - Title", .song_hash = HashOf("song")};
  const base::FilePath path = WriteFile(
      storage_->lyric_loader()->MakeLyricFileName(song.name, song.song_hash, 12, Ms(-500)),
      PackKrc("[id:12]\n[offset:-500]"));
  // A negative offset is written as a 32-bit two's complement: 0x100000000 less 500 (0x1F4) is
  // 0xFFFFFE0C.
  EXPECT_TRUE(path.value().ends_with(L"-12-FFFFFE0C.krc"));
  EXPECT_EQ(Load(song, true).code, lyric::kNoLyric);
  EXPECT_FALSE(Add(path));

  // Even an empty answer ends the wait. The scan that the load above asked for then runs by
  // itself, and the insert shows that it has found the file.
  lyric_store_->waiting->OnQueryResult({});
  EXPECT_EQ(lyric_store_->inserted.Take().song_hash, song.song_hash) << "without a further request";
  EXPECT_EQ(Load(song, true).file->GetPath(), path);
}

TEST_F(StoredLyrics, SongWithoutHashGetsNoStrangersLyric) {
  WriteFile(L"Stranger.krc", PackKrc("[id:$00000001]"));
  // The record has no song hash, and neither has the song that is asked for. Two missing hashes
  // must not count as a match.
  lyric_store_->records = {Record(L"Stranger.krc", 1)};
  Init();
  lyric::LyricAutoLoadInfo song{.name = L"Singer A - Title"};
  EXPECT_EQ(Load(song, true).code, lyric::kNoLyric);
  song.song_hash = HashOf("");
  EXPECT_EQ(Load(song, true).code, lyric::kNoLyric);
}

TEST_F(StoredLyrics, TheServiceIsAskedWhenNothingOnDiskIsFresh) {
  WriteFile(L"young.krc", "");
  WriteFile(L"old.krc", "");
  lyric_store_->records = {Record(L"young.krc", 1), Record(L"old.krc", 2)};
  const base::Time now = base::Time::Now();
  // The two ages lie on either side of 48 hours. At 47 hours the file is used without a question
  // to the service; at 49 the service is asked first, except when the song names the very file by
  // its digest.
  lyric_store_->records[0]->last_used_time = now - base::TimeDelta::FromHours(47);
  lyric_store_->records[1]->last_used_time = now - base::TimeDelta::FromHours(49);
  lyric_store_->records[1]->title = L"Song";
  network_->Answer("http://search", {.type = lyric::NetworkErrorType::kNoReply});
  Init();
  const struct {
    const char* what;
    lyric::LyricAutoLoadInfo song;
    const wchar_t* file;
    size_t questions;
  } cases[] = {
      {"the file that it had", {.path_digest = HashOf("old.krc")}, L"old.krc", 0},
      {"used two days ago", {.lyric_id = 1}, L"young.krc", 0},
      // The service has no answer, so that the old one must do.
      {"used longer ago", {.lyric_id = 2}, L"old.krc", 1},
      {"known by name", {.name = L"A - Song"}, L"old.krc", 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Loaded loaded = Load(c.song, false);
    EXPECT_EQ(loaded.code, lyric::kLyricFound);
    EXPECT_EQ(loaded.file->GetPath(), folder_.Append(c.file));
    // A lyric that is used because the service had no answer isn't reported as local, although its
    // file comes from the disk.
    EXPECT_EQ(loaded.locally, c.questions == 0);
    EXPECT_EQ(network_->requests.TakeAll().size(), c.questions);
  }
}

TEST_F(StoredLyrics, AddsLrcFilesInAllEncodings) {
  const std::u16string wide = base::WideToUTF16(L"\xFEFF[ti:歌词]\r\n[id:2]\r\n[00:01.00]歌词");
  // The first two files start with a byte order mark. The third has none, and its title starts
  // with the byte B8, which can't begin a character in UTF-8, so it has to be recognised as
  // another encoding. The ids are plain decimal here, without the $ of the KRC files, and the
  // third stands after the lyric. The upper-case extension must be accepted too.
  const struct {
    const wchar_t* name;
    std::string bytes;
    int id;
  } files[] = {
      {L"utf8.lrc", "\xEF\xBB\xBF[ti:歌词]\n[id:1]\n[offset:-20]\n[00:01.00]歌词", 1},
      {L"utf16.lrc", std::string(reinterpret_cast<const char*>(wide.data()), wide.size() * 2), 2},
      {L"gbk.LRC", "[ti:\xB8\xE8\xB4\xCA]\n[00:01.00]\xB8\xE8\xB4\xCA\n[id:3]", 3},
  };
  Init();
  for (const auto& file : files) {
    SCOPED_TRACE(base::WideToUTF8(file.name));
    EXPECT_TRUE(Add(WriteFile(file.name, file.bytes)));
    lyric::LyricInfo record = lyric_store_->inserted.Take();
    EXPECT_EQ(record.lyric_id, file.id);
    EXPECT_EQ(record.path.value(), file.name);
    EXPECT_EQ(record.offset, Ms(file.id == 1 ? -20 : 0));
  }
}

TEST_F(StoredLyrics, RefusesHostileFiles) {
  // The base for two cases: one more character makes 204,801 bytes, which is refused, while
  // dropping 50,000 leaves a tag of 154,800 that is long but accepted, with the id behind it still
  // to be read.
  const std::string longest(204'800, 'a');
  std::string cut = PackKrc("[id:$00000002]\r\n[ti:a lyric that ends too soon]");
  // Takes away the four-byte checksum of the zlib stream and four bytes of the data before it, so
  // the stream can't be finished.
  cut.resize(cut.size() - 8);
  const struct {
    const char* what;
    std::string bytes;
    bool ok;
  } files[] = {
      {"a very long tag", PackKrc("[ti:" + longest.substr(50'000) + "]\n[id:$00000001]"), true},
      {"204,801 bytes of text", PackKrc(longest + "a"), false},
      {"a cut stream", cut, false},
      {"no payload", "krc", false},
      {"an empty file", "", false},
      {"another format", "KRC1" + cut.substr(4), false},
  };
  Init();
  for (const auto& file : files) {
    SCOPED_TRACE(file.what);
    EXPECT_EQ(Add(WriteFile(L"hostile.krc", file.bytes)), file.ok);
    lyric_store_->inserted.TakeAll();
  }
}

TEST_F(StoredLyrics, ChangesReachTheStore) {
  Init();
  lyric::ILyricLocalManager* index = storage_->lyric_loader()->GetLocalManager();
  base::FilePath path = WriteFile(L"A - Song.krc", PackKrc("[id:$00000007]\n[offset:500]"));
  ASSERT_TRUE(Add(path));
  const base::MD5Digest key = lyric_store_->inserted.Take().path_digest;
  // The key is the digest of the stored path in upper case. The path is relative to the lyric
  // folder, yet GetLyricFileDigest takes the full one and comes to the same key.
  EXPECT_EQ(key, HashOf("A - SONG.KRC"));
  EXPECT_EQ(key, index->GetLyricFileDigest(path));

  // The user's offset is kept apart from the one in the file: after the update the record holds
  // -250 and still the 500 of the tag.
  index->AsyncUpdateLyricRealOffset(path, Ms(-250));
  lyric::LyricInfo updated = lyric_store_->updated.Take();
  EXPECT_EQ(updated.real_offset, Ms(-250));
  EXPECT_EQ(updated.offset, Ms(500));

  auto found = zenmo::Make<FoundNotify>();
  // The three answers share one mailbox and are taken in the order of the requests. Part of the
  // title is enough for the second search, and the empty text finds nothing but still gets an
  // answer.
  index->AsyncSearchLyrics(L"song", false, found.get());
  index->AsyncSearchLyrics(L"x - SON", true, found.get());
  index->AsyncSearchLyrics(L"", true, found.get());
  EXPECT_EQ(found->answers.Take(), std::vector<std::wstring>{L"A - Song.krc"});
  EXPECT_EQ(found->answers.Take(), std::vector<std::wstring>{L"A - Song.krc"});
  EXPECT_EQ(found->answers.Take(), std::vector<std::wstring>{});

  // The full path isn't the stored one, and gets no answer.
  auto deleted = zenmo::Make<DeleteNotify>();
  index->AsyncDeleteLyric(path, deleted.get());
  // MapLyricPath turns the full path into the stored one. The answer taken below must belong to
  // this call, as the one before gets none.
  index->AsyncDeleteLyric(index->MapLyricPath(path), deleted.get());
  EXPECT_EQ(deleted->answers.Take().value(), L"A - Song.krc");
  EXPECT_EQ(lyric_store_->deleted.Take().value(), L"A - Song.krc");
}

TEST_F(StoredLyrics, WhatIsAddedDuringAScanStays) {
  WriteFile(L"lyrics/scanned.krc", PackKrc("[id:$00000001]"));
  base::FilePath elsewhere = WriteFile(L"added.krc", PackKrc("[id:$00000002]"));
  base::FilePath gone = WriteFile(L"gone.krc", PackKrc("[id:$00000003]"));
  // Stands in for the second runner, so the scan that the load below starts is held until RunOne.
  // That leaves time to change the index while the scan is pending.
  scoped_refptr<HeldRunner> second(new HeldRunner);
  storage_->Init(network_.get(), lyric_store_.get(), nullptr, first_.get(), second.get(), nullptr);
  storage_->config()->SetLyricFolder(folder_.Append(L"lyrics").value());
  Load({.name = L"starts - a scan"}, true);

  ASSERT_TRUE(Add(elsewhere) && Add(gone));
  lyric::ILyricLocalManager* index = storage_->lyric_loader()->GetLocalManager();
  index->AsyncUpdateLyricRealOffset(elsewhere, Ms(77));
  lyric_store_->updated.Take();
  // Clears the inserts of the two Add calls, so that those taken after RunOne come from the end of
  // the scan.
  lyric_store_->inserted.TakeAll();
  ASSERT_TRUE(base::DeleteFile(gone));
  second->RunOne();

  // When the scan ends, the records added meanwhile are written again, first the two from outside
  // the scanned folder and then the scanned file. The one with the adjusted offset must keep it.
  lyric::LyricInfo kept = lyric_store_->inserted.Take();
  EXPECT_EQ(kept.path, elsewhere);
  EXPECT_EQ(kept.real_offset, Ms(77));
  EXPECT_EQ(lyric_store_->inserted.Take().path, gone) << "its drive may only be unplugged";
  EXPECT_EQ(lyric_store_->inserted.Take().path.value(), L"scanned.krc");
  EXPECT_EQ(Load({.lyric_id = 2}, true).code, lyric::kLyricFound);
  // The record of the deleted file stays in the store, but a load doesn't return a lyric whose
  // file isn't there.
  EXPECT_EQ(Load({.lyric_id = 3}, true).code, lyric::kNoLyric);
}

TEST_F(StoredLyrics, AMissingFileHidesNoOther) {
  WriteFile(L"there.krc", "");
  // Both records get the same id, title and hash below. The missing file comes first, so a look-up
  // that stopped at its first match would find nothing.
  lyric_store_->records = {Record(L"gone.krc", 1), Record(L"there.krc", 1)};
  const base::MD5Digest hash = HashOf("song");
  for (const auto& record : lyric_store_->records) {
    record->title = L"Title";
    record->song_hash = hash;
  }
  Init();
  // The first two cases name the missing file by its digest, and must go on to the id or the hash
  // when it turns out to be gone. The others match both records at once.
  const struct {
    const char* what;
    lyric::LyricAutoLoadInfo song;
  } cases[] = {
      {"by path, then by id", {.lyric_id = 1, .path_digest = HashOf("gone.krc")}},
      {"by path, then by hash", {.song_hash = hash, .path_digest = HashOf("gone.krc")}},
      {"by id", {.lyric_id = 1}},
      {"by hash", {.song_hash = hash}},
      {"by name", {.name = L"A - Title"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(Load(c.song, true).file->GetPath(), folder_.Append(L"there.krc"));
  }
  // Looking up a missing file must not remove its record.
  EXPECT_TRUE(lyric_store_->deleted.TakeAll().empty());
}

TEST_F(StoredLyrics, ANewFileTakesThePlaceOfAMissingOne) {
  lyric_store_->records = {Record(L"old name.krc", 7), Record(L"OTHER.KRC", 8)};
  lyric_store_->records[0]->real_offset = Ms(77);
  Init();
  // The new file has the id of a record whose file is missing, so it replaces that record: the old
  // one is deleted from the store and its user offset of 77 ms is carried over.
  ASSERT_TRUE(Add(WriteFile(L"new name.krc", PackKrc("[id:$00000007]"))));
  EXPECT_EQ(lyric_store_->deleted.Take().value(), L"old name.krc");
  Loaded moved = Load({.lyric_id = 7}, true);
  EXPECT_EQ(moved.file->GetPath().BaseName().value(), L"new name.krc");
  EXPECT_EQ(moved.file->GetRealOffset(), Ms(77));

  ASSERT_TRUE(Add(WriteFile(L"OTHER.KRC", PackKrc("[id:$00000009]"))));
  // The path is known already, so the record is updated in place, and from then on the old id 8
  // leads nowhere.
  EXPECT_EQ(lyric_store_->updated.Take().lyric_id, 9);
  EXPECT_EQ(Load({.lyric_id = 9}, true).code, lyric::kLyricFound);
  EXPECT_EQ(Load({.lyric_id = 8}, true).code, lyric::kNoLyric);

  // Now two existing files hold lyric 7. The copy takes id 9 out of the index, but the first file
  // is still there and stays the one that id 7 finds.
  ASSERT_TRUE(Add(WriteFile(L"OTHER.KRC", PackKrc("[id:$00000007]"))));
  EXPECT_EQ(Load({.lyric_id = 9}, true).code, lyric::kNoLyric) << "a copy has overwritten it";
  EXPECT_EQ(Load({.lyric_id = 7}, true).file->GetPath().BaseName().value(), L"new name.krc");
}

TEST_F(StoredLyrics, AFileMayChangeTheCaseOfItsPath) {
  lyric_store_->records = {Record(L"missing copy.krc", 7)};
  Init();
  lyric::ILyricLocalManager* index = storage_->lyric_loader()->GetLocalManager();
  const base::FilePath before = WriteFile(L"lyrics/a.krc", PackKrc("[id:$00000007]"));
  ASSERT_TRUE(Add(before));
  index->AsyncUpdateLyricRealOffset(before, Ms(77));
  lyric_store_->updated.Take();
  // Adding the file replaced the missing copy with the same id. That deletion is discarded here,
  // so the check further down sees just what the change of case causes.
  lyric_store_->deleted.TakeAll();
  ASSERT_TRUE(base::DeleteFile(before));

  const base::FilePath after = WriteFile(L"Lyrics/a.krc", PackKrc("[id:$00000007]"));
  ASSERT_TRUE(Add(after));
  // Both spellings give the same key, so the record is updated with the new path instead of being
  // deleted and inserted. The digest of the old spelling therefore still finds the file, along
  // with its offset.
  EXPECT_EQ(lyric_store_->updated.Take().path, after);
  EXPECT_TRUE(lyric_store_->deleted.TakeAll().empty());
  const Loaded loaded = Load({.path_digest = index->GetLyricFileDigest(before)}, true);
  EXPECT_EQ(loaded.file->GetPath(), after);
  EXPECT_EQ(loaded.file->GetRealOffset(), Ms(77));

  // Without an id, the path is what ties the new spelling to the old record, and the song must
  // still be found by its name.
  const base::FilePath without_id = WriteFile(L"adele - Hello.lrc", "[00:01.00]la");
  ASSERT_TRUE(Add(without_id) && base::DeleteFile(without_id));
  ASSERT_TRUE(Add(WriteFile(L"Adele - Hello.lrc", "[00:01.00]la")));
  EXPECT_EQ(Load({.name = L"Adele - Hello"}, true).code, lyric::kLyricFound);
}

TEST_F(StoredLyrics, TheLyricFolderMayChangeTheCaseOfItsName) {
  Init();
  storage_->config()->SetLyricFolder(folder_.Append(L"lyrics").value());
  const base::FilePath before = WriteFile(L"lyrics/a.krc", PackKrc("[id:$00000007]"));
  ASSERT_TRUE(Add(before));
  const base::MD5Digest digest =
      storage_->lyric_loader()->GetLocalManager()->GetLyricFileDigest(before);

  const base::FilePath renamed = folder_.Append(L"Lyrics");
  std::filesystem::rename(before.DirName().AsUTF8(), renamed.AsUTF8());
  // The file is added under the new spelling while the configuration still names the folder by the
  // old one. The digest was taken before the rename and must find the file after the setting has
  // followed.
  ASSERT_TRUE(Add(renamed.Append(L"a.krc")));
  storage_->config()->SetLyricFolder(renamed.value());
  EXPECT_EQ(Load({.path_digest = digest}, true).file->GetPath(), renamed.Append(L"a.krc"));
}

TEST_F(StoredLyrics, TheNewestCountsOfFilesWhosePathsDifferInCase) {
  lyric_store_->records = {Record(L"other.krc", 9)};
  Init();
  // On a disk that tells case apart, the two files of a pair exist side by side but share one key,
  // and the one added last must win. The ids of the first pair differ; those of the second are
  // both 0, so an id can't tell its files apart.
  const struct {
    const wchar_t* older;
    const wchar_t* newer;
    const char* older_id;
    const char* newer_id;
  } cases[] = {
      {L"Singer - Song.krc", L"singer - song.krc", "[id:$00000001]", "[id:$00000002]"},
      {L"Singer - Tune.krc", L"singer - tune.krc", "[id:$00000000]", "[id:$00000000]"},
  };
  for (const auto& c : cases) {
    ASSERT_TRUE(Add(WriteFile(c.older, PackKrc(c.older_id))));
    const base::FilePath newer = WriteFile(c.newer, PackKrc(c.newer_id));
    ASSERT_TRUE(Add(newer));
    EXPECT_EQ(Load({.name = newer.RemoveExtension().BaseName().value()}, true).file->GetPath(),
              newer);
  }
}

TEST_F(StoredLyrics, LooksAfterFilesNotCheckedForLong) {
  WriteFile(L"old.krc", "");
  WriteFile(L"young.krc", "");
  const base::FilePath mount_point = folder_.Append(L"mount point");
  ASSERT_TRUE(base::CreateDirectory(mount_point));
  // Of the files that are missing, just the one directly in the lyric folder may be forgotten. The
  // two with absolute paths lie where a drive may not be mounted: one folder doesn't exist, the
  // other is empty. The null record at the end must be skipped.
  lyric_store_->records = {Record(L"old.krc", 1),
                           Record(L"/an unplugged drive/a.krc", 4),
                           Record(mount_point.Append(L"a.krc").value(), 5),
                           Record(L"missing.krc", 2),
                           Record(L"young.krc", 3),
                           nullptr};
  const base::Time now = base::Time::Now();
  // Sets the first four back by 61 days, which makes their check due; the fifth, at 59 days, isn't
  // due yet. The null record has no time to set.
  for (int i : {0, 1, 2, 3}) {
    lyric_store_->records[i]->last_checked_time = now - base::TimeDelta::FromDays(61);
  }
  lyric_store_->records[4]->last_checked_time = now - base::TimeDelta::FromDays(59);
  Init();
  Load({.name = L"starts - the check"}, true);
  EXPECT_EQ(lyric_store_->deleted.Take().value(), L"missing.krc");
  lyric::LyricInfo checked = lyric_store_->updated.Take();
  EXPECT_EQ(checked.lyric_id, 1);
  EXPECT_GE(checked.last_checked_time, now);
  // A further load gives the check time to end, after which neither the young file nor the two on
  // absent drives may have been updated or deleted.
  Load({.name = L"comes after - the check"}, true);
  EXPECT_TRUE(lyric_store_->updated.TakeAll().empty());
  EXPECT_TRUE(lyric_store_->deleted.TakeAll().empty());
}

}  // namespace
