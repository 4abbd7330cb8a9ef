// Reading the host's song database, in every state that it may be found in.
#include <gmock/gmock.h>
#include <sys/stat.h>

#include "peerhost/share_list/database/database_manager.h"
#include "peerhost/share_list/database/share_file_item_dao.h"
#include "peerhost/testing/song_database.h"
#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "tests/peerhost/sharing/recorded_log.h"

namespace core {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;
using transfer::RecordedLog;
using transfer::SongDatabase;

// Most tests write a database with SongDatabase, read it through Load with a fresh DatabaseManager
// on its own thread, and compare the rows, the bytes of the file and the log. The others drive
// manager_ directly. They reach its members through the helpers here, because friendship given to
// a fixture would not extend to the classes that TEST_F derives from it.
class DatabaseManagerTest : public testing::Test {
 protected:
  static std::wstring Key() { return base::UTF8ToWide(SongDatabase::kDefaultKey); }

  // The callback writes to local variables, so it must have run by the time Final returns. It has
  // to come exactly once, with no rows when the file cannot be read.
  static std::vector<ShareFile> Load(const base::FilePath& path, const std::wstring& key = Key()) {
    std::vector<ShareFile> rows;
    int answers = 0;
    const auto table = std::make_shared<ShareFileItemDAO>();
    DatabaseManager database(key);
    database.InitForReadOnly(path, base::NewThreadTaskRunner("database"));
    table->LoadAll(&database, [&](std::vector<ShareFile> read) { rows = read, ++answers; });
    database.Final();
    EXPECT_EQ(answers, 1);
    return rows;
  }

  // What the service has no use for.
  void CollectReports() {
    // The sink appends without a lock, so reports_ is to be read after Final has ended the work on
    // the database thread.
    manager_.report_sink_ = [this](const std::string& line) { reports_ += line; };
  }
  bool Open(const base::FilePath& path) { return manager_.Open(path); }
  void AddPending(std::vector<std::wstring> statements) { manager_.pending_ = statements; }
  bool had_error() const { return manager_.had_error_; }

  // log_ and reports_ stand before manager_ and so outlive it, which keeps the sink's target valid
  // to the end.
  RecordedLog log_;
  std::string reports_;
  DatabaseManager manager_{Key()};
};

namespace {

TEST_F(DatabaseManagerTest, EachColumnFillsItsField) {
  const SongDatabase database;
  // Seven ids from -5 to 1, of which 1 alone is above zero.
  database.AddSongs(-5, 7, "");
  // The odd values test the conversions: the size '1x' is read as 1, the hash mixes upper and
  // lower case, 300 does not fit into a byte, and the two times do not fit into 32 bits.
  database.Change(1, R"(FileName='D:\music\歌.b.mp3', FileNamePure='a', FileSize='1x',
      MD5='000102030405060708090a0B0C0D0E0F', ShareFileType=2, Duration=3, CalcuDurationTimes=300,
      CalcuTagTimes=4, BitRate=5, LastWriteTime=6000000000, FileHashUpdateTime=7000000000,
      FileSource='b', Artist='c', Album='d', SongName='e', AlbumSinger='f', Channels=8,
      TrackTotal='g', SampleRate=9, Format='h', Genre='i', RecordedDate='j', AlbumImg='k')");
  const std::vector<ShareFile> rows = Load(database.path());
  ASSERT_EQ(rows.size(), 1u) << "ids of 0 and less are no songs";
  const ShareFile& f = rows[0];
  // The title is taken from FileName, without the folder and the last extension, so the inner dot
  // of the name stays.
  EXPECT_THAT((std::vector{f.file_name, f.file_title, f.file_name_pure, f.file_source, f.artist,
                           f.album, f.song_name, f.album_singer, f.track_number, f.track_total,
                           f.format, f.genre, f.recorded_date, f.album_image}),
              testing::ElementsAre(L"D:\\music\\歌.b.mp3", L"歌.b", L"a", L"b", L"c", L"d", L"e",
                                   L"f", L"", L"g", L"h", L"i", L"j", L"k"));
  // 300 arrives as 44, which is 300 - 256, while the times keep their full width.
  EXPECT_THAT(
      (std::vector<int64_t>{f.id, f.file_size, f.share_file_type, f.duration.InMilliseconds(),
                            f.calculated_duration_times, f.calculated_tag_times, f.bit_rate,
                            f.last_write_time, f.file_hash_update_time, f.is_updated_md5,
                            f.channels, f.sample_rate}),
      testing::ElementsAre(1, 1, 2, 3, 44, 4, 5, 6'000'000'000, 7'000'000'000, 1, 8, 9));
  EXPECT_EQ(base::MD5DigestToBase16(f.md5), "000102030405060708090a0b0c0d0e0f");
}

TEST_F(DatabaseManagerTest, SoundFilesAreReadAndStayAsTheyAre) {
  const struct {
    int page_size;
    const char* key;
    size_t rows;
  } cases[] = {{1024, SongDatabase::kDefaultKey, 1},
               {1024, "钥匙", 500},
               {4096, SongDatabase::kDefaultKey, 500},
               {4096, "", 5}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.page_size) + c.key);
    const SongDatabase database(c.page_size, c.key);
    database.AddSongs(1, c.rows, "/a.mp3");
    const std::string path = database.path().AsUTF8();
    const std::string before = database.Bytes();
    // Neither owner nor group may write now. Loading gives the permission back to the owner alone,
    // so 0440 becomes 0640 and the group's bits stay.
    chmod(path.c_str(), 0440);
    EXPECT_EQ(Load(database.path(), base::UTF8ToWide(c.key)).size(), c.rows);
    // A sound file must not be rewritten by a repair. The comparison is wrapped in EXPECT_TRUE so
    // that a failure does not print the whole file.
    EXPECT_TRUE(database.Bytes() == before);
    struct stat status;
    stat(path.c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
  }
  EXPECT_EQ(log_.text(), "");
}

TEST_F(DatabaseManagerTest, AFileWithUnusedPagesIsRepaired) {
  for (int page_size : {1024, 4096}) {
    const SongDatabase database(page_size);
    database.AddSongs(1, 500, "/a.mp3");
    // Removing the index from the schema table by hand leaves its pages in the file with nothing
    // that refers to them.
    database.Run(
        "CREATE INDEX lost ON ShareFileItems(MD5); PRAGMA writable_schema=ON;"
        "DELETE FROM sqlite_master WHERE name='lost'");
    const size_t size = database.Bytes().size();
    EXPECT_EQ(Load(database.path()).size(), 500u);
    // The repair drops the lost pages but keeps the 500 rows, so the file gets smaller.
    EXPECT_LT(database.Bytes().size(), size);
    EXPECT_NO_THROW(database.Run("SELECT * FROM ShareFileItems")) << "the host can still read it";
  }
}

TEST_F(DatabaseManagerTest, AHostThatCrashedWhileWritingLeavesTheRowsThatItHadCommitted) {
  // In the first mode the journal holds the old pages, which have to be put back. In the second
  // the changes themselves are in the side file, and those that were committed have to be taken
  // from it.
  const struct {
    const char* journal_mode;
    const char* left_behind;
  } cases[] = {{"DELETE", "-journal"}, {"WAL", "-wal"}};
  for (const auto& c : cases) {
    for (int page_size : {1024, 4096}) {
      SCOPED_TRACE(c.journal_mode + std::to_string(page_size));
      const SongDatabase database(page_size);
      database.AddSongs(1, 500, "/a.mp3");
      // With so small a cache the unfinished change reaches the disk.
      database.RunAndCrash(std::string("PRAGMA journal_mode=") + c.journal_mode +
                           "; DELETE FROM ShareFileItems WHERE id > 400; PRAGMA cache_size=1;"
                           "BEGIN; UPDATE ShareFileItems SET FileSize=1");
      ASSERT_TRUE(
          base::PathExists(base::FilePath::FromUTF8(database.path().AsUTF8() + c.left_behind)));
      const std::vector<ShareFile> rows = Load(database.path());
      // The deletion of ids 401 to 500 was committed and counts. The update to a size of 1 was
      // not, so the rows still have 4194304.
      EXPECT_EQ(rows.size(), 400u);
      EXPECT_THAT(rows, testing::Each(testing::Field(&ShareFile::file_size, 4194304)));
    }
  }
  EXPECT_EQ(log_.text(), "");
}

TEST_F(DatabaseManagerTest, AFileThatCannotBeReadHasNoRowsAndStaysAsItIs) {
  // Lives outside the cases because the locked one has to hold its lock during Load.
  sql::Connection other;
  // Each spoil runs on a database of 500 songs. The one for the wrong key creates a second
  // SongDatabase, which puts its file at the same path.
  const struct {
    const char* what;
    std::function<void(const SongDatabase&)> spoil;
    const char* logged;
  } cases[] = {
      {"a wrong key", [](auto&) { SongDatabase(4096, "another").AddSongs(1, 5, "/a"); },
       R"(SQLite error {code: 26, msg: "file is encrypted or is not a database"} while executing {}.)"},
      {"a damaged page",
       [](auto& database) {
         std::string bytes = database.Bytes();
         // One changed bit 2000 bytes before the end makes the whole load fail. The rows of the
         // undamaged pages are not handed out either.
         bytes[bytes.size() - 2000] ^= 1;
         base::ReplaceFile(database.path(), bytes);
       },
       "SQLite error"},
      {"cut short",
       [](auto& database) {
         // 10'000 is no multiple of 1024 or 4096, so the file ends in the middle of a page.
         base::ReplaceFile(database.path(), database.Bytes().substr(0, 10'000));
       },
       "SQLite error"},
      {"no table", [](auto& database) { database.Run("DROP TABLE ShareFileItems"); },
       "no such table"},
      {"locked",
       [&](auto& database) {
         other.set_page_size(4096);
         // The transaction stays open until Close at the end of the round. The ASSERT leaves the
         // lambda only, not the test.
         ASSERT_TRUE(other.OpenWithKey(database.path(), Key()) && other.Execute("BEGIN EXCLUSIVE"));
       },
       "database is locked"},
      {"empty", [](auto& database) { base::ReplaceFile(database.path(), ""); }, ""},
      {"missing", [](auto& database) { base::DeleteFile(database.path()); }, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const SongDatabase database;
    database.AddSongs(1, 500, "/a.mp3");
    c.spoil(database);
    // Taken after the spoiling, since it is the spoiled file that has to stay untouched.
    const std::string before = database.Bytes();
    // Loading must not create a file that was missing.
    const bool was_there = base::PathExists(database.path());
    // log_ grows over the rounds, so each one looks only at what was added since this point.
    const size_t logged = log_.text().size();
    EXPECT_EQ(Load(database.path()).size(), 0u);
    EXPECT_TRUE(database.Bytes() == before);
    EXPECT_EQ(base::PathExists(database.path()), was_there);
    EXPECT_THAT(log_.text().substr(logged), HasSubstr(c.logged));
    // Gives up the lock, which would otherwise hinder the next round.
    other.Close();
  }
  EXPECT_THAT(log_.text(), Not(HasSubstr(SongDatabase::kDefaultKey)));
}

TEST_F(DatabaseManagerTest, LogsOnlySoManyErrorsForEachOpen) {
  const SongDatabase database;
  for (int opens = 1; opens <= 2; ++opens) {
    ASSERT_TRUE(manager_.InitForReadOnly(database.path(), base::NewThreadTaskRunner("database")));
    for (int i = 0; i < 600; ++i) manager_.Query(L"nonsense", nullptr);
    manager_.Final();
    // 600 failures leave 501 lines. The log keeps both rounds, so 1002 after the second shows that
    // the limit starts anew with each opening.
    EXPECT_EQ(RecordedLog::Count(log_.text(), "SQLite error"), 501 * opens);
  }
}

TEST_F(DatabaseManagerTest, RunsPendingStatementsBeforeAQueryAndReportsFailures) {
  const SongDatabase database;
  // The first statement fails on purpose: the second must still run and be committed, even though
  // the manager was opened with InitForReadOnly.
  AddPending({L"nonsense", L"INSERT INTO ShareFileItems(id) VALUES(7)"});
  ASSERT_TRUE(manager_.InitForReadOnly(database.path(), base::NewThreadTaskRunner("database")));
  CollectReports();
  int id = 0;
  // Sees id 7 because the pending insert ran before it. The exception is thrown after the row was
  // read, and must neither reach the test nor undo the insert.
  manager_.Query(L"SELECT id FROM ShareFileItems", [&](sql::Statement* row) {
    if (row->Step()) id = row->ColumnInt(0);
    throw std::bad_alloc();
  });
  manager_.Final();
  EXPECT_EQ(id, 7);
  EXPECT_TRUE(had_error());
  EXPECT_EQ(Load(database.path()).size(), 1u) << "committed";
  EXPECT_THAT(reports_,
              ContainsRegex(R"(^\[[0-9]{8} [0-9]{6}:[0-9]{3}\]: \[database_manager: [0-9]+\]: )"
                            R"(@Error @DATABASE COMMIT .*nonsense error: .*syntax error)"));
  // The query whose callback threw is reported with its text.
  EXPECT_THAT(reports_, HasSubstr("@Message {SELECT id"));

  // The new file lies at the same path but has another key than manager_, so opening fails with
  // code 26. The report then also tells about the disk and its file system.
  EXPECT_FALSE(Open(SongDatabase(4096, "another").path()));
  EXPECT_THAT(reports_,
              ContainsRegex(R"(DISK FREE SPACE\} @\{[0-9]+\}.*FileSystem\} @\{[0-9]+, 0x.*)"
                            R"(@OPEN DATABASE .* @Failed @Code \{26\})"));
}

}  // namespace
}  // namespace core
