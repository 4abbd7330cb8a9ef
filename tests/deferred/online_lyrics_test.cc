// Lyrics from the service.
#include <filesystem>

#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "tests/deferred/lyric_host.h"

namespace {

using lyric::NetworkErrorType;

constexpr base::TimeDelta Ms(int64_t ms) { return base::TimeDelta::FromMilliseconds(ms); }

// The id goes into the JSON as it is, so the caller chooses its type: "\"7\"" becomes the text
// "7", while "8" becomes the number 8, which SearchRanksTheCandidates needs.
std::string Candidate(const std::string& id, int score, const std::string& accesskey = "key",
                      int adjust = 0) {
  return base::StringPrintf(
      R"({"id":%s,"uid":"1","accesskey":"%s","singer":"S","song":"T","duration":200000,)"
      R"("score":%d,"adjust":%d})",
      id.c_str(), accesskey.c_str(), score, adjust);
}

// The status is a field of the JSON body and not the outcome of the request, which is the type of
// the Reply. Several candidates are passed joined by commas; an empty string gives an empty array.
TestNetwork::Reply SearchReply(int status, const std::string& candidates,
                               const std::string& proposal = "0") {
  return {.body = base::StringPrintf(
              R"({"status":%d,"info":"OK","keyword":"k","proposal":"%s","candidates":[%s]})",
              status, proposal.c_str(), candidates.c_str())};
}

TestNetwork::Reply DownloadReply(const std::string& content, int status = 200) {
  return {.body = base::StringPrintf(
              R"({"status":%d,"info":"","fmt":"krc","charset":"utf8","content":"%s"})", status,
              content.c_str())};
}

// Its id is 1, while the candidates have other ids, so a test can tell whether the stored file got
// the id of the candidate. The last line has no line end, which shows that storing adds one.
const std::string kLyric = "[id:$00000001]\r\n[ti:Title]\r\n[0,1000]<0,500,0>la<500,500,0>la";

class SearchNotify : public zenmo::Implements<lyric::LyricSearchCompletedNotify> {
 public:
  struct Answer {
    bool not_found = false;
    std::vector<int> ids;
  };
  void OnSearchCompleted(int, bool not_found,
                         const std::vector<lyric::LyricSearchContent>& candidates) override {
    // The flag is kept beside the ids because an empty list alone doesn't tell "not found" from a
    // failed search.
    Answer answer{not_found, {}};
    for (const auto& candidate : candidates) answer.ids.push_back(candidate.id);
    answers.Put(answer);
  }
  Mailbox<Answer> answers;
};

class DownNotify : public zenmo::Implements<lyric::LyricDownCompletedNotify> {
 public:
  void OnDownCompleted(int, bool ok, lyric::LyricFile* file) override {
    // A failed download brings a file object too, one with an empty path. The path is therefore
    // enough as an answer: empty means failure.
    EXPECT_EQ(ok, !file->GetPath().empty());
    answers.Put(file->GetPath());
  }
  Mailbox<base::FilePath> answers;
};

// Writes down what it is told. Times are left out.
class Observer : public lyric::ILyricLoadObserver,
                 public lyric::ILyricLoadStatObserver,
                 public zenmo::Implements<lyric::ILyricLoadFlowObserver> {
 public:
  void OnSearchElapsed(int) override { Add("search elapsed"); }
  void OnDownloadElapsed(int) override { Add("download elapsed"); }
  void OnSearchBegin(bool manual) override { Add("search begin", manual); }
  void OnSearchEnd(bool manual, int result, const base::MD5Digest&) override {
    Add("search end", manual, result);
  }
  void OnDownloadBegin() override { Add("download begin"); }
  void OnDownloadEnd(bool ok) override { Add("download end", ok); }
  void OnDownloadNoReply() override { Add("no reply"); }
  void OnLoadElapsed(int id, int) override { Add("load elapsed", id); }
  void OnLoadSucceeded(int id) override { Add("load succeeded", id); }
  void OnLoadBegin(int id) override { Add("load begin", id); }
  void OnAutoSearchFailed(int id) override { Add("search failed", id); }
  void OnAutoSearchRejected(int id) override { Add("search rejected", id); }
  void OnDownloadUnanswered(int id) override { Add("unanswered", id); }
  void OnDownloadFailed(int id) override { Add("download failed", id); }
  void OnSearchStat(int id, bool manual, int result, const base::TimeDelta&) override {
    Add("search stat", id, manual, result);
  }
  void OnDownloadStat(int id, bool ok, bool manual, const base::TimeDelta&) override {
    Add("download stat", id, ok, manual);
  }
  void OnLoadStat(int id, bool locally, int code, const base::TimeDelta&) override {
    Add("load stat", id, locally, code);
    // Put after the report is added. The list has no lock of its own, so a test takes this first
    // and then reads the reports through the order that the mailbox's lock gives.
    done.Put(true);
  }
  void OnAutoSearchBegin(int id) override { Add("flow begin", id); }
  void OnAutoSearchEnd(int id, bool found) override { Add("flow end", id, found); }
  // The percentage is cut to a whole number, so that the report doesn't depend on how a float is
  // printed.
  void OnDownloadProgress(int id, float percent) override {
    Add("progress", id, static_cast<int>(percent));
  }

  std::vector<std::string> reports;
  Mailbox<bool> done;

 private:
  // Appends the values from left to right, a space before each. A bool is printed as a number:
  // Add("search end", false, 1) gives "search end 0 1".
  template <class... Values>
  void Add(std::string report, Values... values) {
    ((report += " " + std::to_string(values)), ...);
    reports.push_back(report);
  }
};

class OnlineLyrics : public LyricHostTest {
 protected:
  void SetUp() override { Init(); }

  const lyric::LyricAutoLoadInfo song_{
      .name = L"Singer A - Title", .duration = Ms(200'500), .song_hash = HashOf("the song")};
};

// Loads one song three times. The first load searches and downloads, the second names the lyric
// and its offset and needs no request, and the third searches but finds the offered lyric on disk.
TEST_F(OnlineLyrics, DownloadsOnceAndKeeps) {
  network_->Answer("http://search", SearchReply(200, Candidate("\"7\"", 1, "A+B", 500)));
  network_->Answer("http://download", DownloadReply(base::Base64Encode(PackKrc(kLyric))));
  const std::string hash = base::MD5DigestToBase16(song_.song_hash);

  Loaded loaded = Load(song_, false);
  EXPECT_EQ(network_->requests.Take(),
            "http://search?ver=1&man=no&client=pc&keyword=Singer%20A%20-%20Title&duration=200500"
            "&hash=" +
                hash);
  EXPECT_EQ(network_->requests.Take(),
            "http://download?ver=1&client=pc&id=7&accesskey=A+B&fmt=krc&charset=utf8");
  EXPECT_EQ(loaded.id, 1);
  EXPECT_EQ(loaded.code, lyric::kLyricFound);
  EXPECT_FALSE(loaded.locally);
  // The file name joins the song's name, its hash, the lyric id and the offset as eight
  // hexadecimal digits. The adjustment of 500 ms is 0x1F4, hence 000001F4.
  const std::wstring name = L"Singer A - Title-" + base::UTF8ToWide(hash) + L"-7-000001F4.krc";
  EXPECT_EQ(loaded.file->GetPath(), folder_.Append(name));
  std::string text = UnpackKrc(ReadFile(name));
  // The stored text isn't the downloaded one byte for byte: it gets a byte order mark, the
  // candidate's id 7 instead of 1, and the candidate's adjustment as its offset tag.
  EXPECT_TRUE(text.starts_with("\xEF\xBB\xBF[id:$00000007]\r\n")) << text;
  EXPECT_NE(text.find("[offset:500]\r\n"), text.npos) << text;
  EXPECT_TRUE(text.ends_with("]\r\n[0,1000]<0,500,0>la<500,500,0>la\r\n")) << text;

  lyric::LyricAutoLoadInfo again = song_;
  again.lyric_id = 7;
  again.offset = Ms(500);
  loaded = Load(again, false);
  EXPECT_TRUE(loaded.locally);
  EXPECT_EQ(loaded.file->GetPath(), folder_.Append(name));
  EXPECT_TRUE(network_->requests.TakeAll().empty());

  // The service offers what is stored already.
  loaded = Load(song_, false);
  EXPECT_TRUE(loaded.locally);
  // This one request is the search; a second one would mean that the lyric was downloaded again.
  EXPECT_EQ(network_->requests.TakeAll().size(), 1u);
}

TEST_F(OnlineLyrics, ALyricThatIsGoneIsDownloadedOnce) {
  network_->Answer("http://search", SearchReply(200, Candidate("\"7\"", 1)));
  network_->Answer("http://download", DownloadReply(base::Base64Encode(PackKrc(kLyric))));
  base::FilePath last = Load(song_, false).file->GetPath();
  // The update is asynchronous. The loop below takes reports from the store until the one with 77
  // ms comes, so the offset is recorded before the file is deleted.
  storage_->lyric_loader()->GetLocalManager()->AsyncUpdateLyricRealOffset(last, Ms(77));
  while (lyric_store_->updated.Take().real_offset != Ms(77)) continue;

  lyric::LyricAutoLoadInfo renamed = song_;
  renamed.lyric_id = 7;
  // The second name differs from the first just in the case of the singer. That makes another file
  // name, but the index ignores case when it makes a key from a path, so both names lead to the
  // same key.
  for (const wchar_t* name : {L"Singer A - New Title", L"singer a - New Title"}) {
    SCOPED_TRACE(base::WideToUTF8(name));
    renamed.name = name;
    ASSERT_TRUE(base::DeleteFile(last));
    network_->requests.TakeAll();
    // The first load finds its file deleted and needs a search and a download. The two after it
    // must find the new file without a request, and the user's offset must have moved to it.
    for (const size_t requests : {2, 0, 0}) {
      const Loaded loaded = Load(renamed, false);
      last = loaded.file->GetPath();
      EXPECT_TRUE(base::PathExists(last));
      EXPECT_EQ(loaded.file->GetRealOffset(), Ms(77)) << "as the user adjusted it";
      EXPECT_EQ(network_->requests.TakeAll().size(), requests);
    }
  }
}

TEST_F(OnlineLyrics, CodesWithoutALyric) {
  const std::string one = Candidate("\"7\"", 1);
  const TestNetwork::Reply none{.type = NetworkErrorType::kNoReply};
  // The codes follow how far a load gets. A search status of 400 or 404 is a rejection, a search
  // without a usable candidate gives kNoLyric, and a failure after a candidate was chosen gives
  // kDownloadFailed. The timed-out reply carries a valid body to show that its type decides. The
  // {} in the last case is a reply that did arrive, with an empty body.
  const struct {
    const char* what;
    TestNetwork::Reply search;
    TestNetwork::Reply download;
    int code;
  } cases[] = {
      {"404", SearchReply(404, ""), none, lyric::kLyricRejected},
      {"400", SearchReply(400, one), none, lyric::kLyricRejected},
      {"500", SearchReply(500, one), none, lyric::kNoLyric},
      {"no reply", none, none, lyric::kNoLyric},
      {"a body that came after the time-out",
       {NetworkErrorType::kTimedOut, SearchReply(200, one).body},
       none,
       lyric::kNoLyric},
      {"nothing offered", SearchReply(200, ""), none, lyric::kNoLyric},
      {"a candidate without id", SearchReply(200, Candidate("\"0\"", 1)), none, lyric::kNoLyric},
      {"no proposal",
       {.body = R"({"status":200,"info":"","keyword":"","candidates":[]})"},
       none,
       lyric::kNoLyric},
      {"no accesskey", SearchReply(200, Candidate("\"7\"", 1, "")), none, lyric::kDownloadFailed},
      {"no reply to the download", SearchReply(200, one), none, lyric::kDownloadFailed},
      {"an empty download", SearchReply(200, one), {}, lyric::kDownloadFailed},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Replaces the reply of the case before. None of the cases stores a lyric, so every load
    // starts from the same state although they share one storage.
    network_->Answer("http://search", c.search);
    network_->Answer("http://download", c.download);
    Loaded loaded = Load(song_, false);
    EXPECT_EQ(loaded.code, c.code);
    EXPECT_FALSE(loaded.locally);
    EXPECT_TRUE(loaded.file->GetPath().empty());
  }
}

TEST_F(OnlineLyrics, ObserversHearEveryStepInOrder) {
  network_->Answer("http://search", SearchReply(200, Candidate("\"7\"", 1)));
  network_->Answer("http://download", {.type = NetworkErrorType::kNoReply});
  auto observer = zenmo::Make<Observer>();
  storage_->observer_manager()->AddObserver(observer.get());
  // Added a second time on purpose: the expected list has each report once, and a single
  // RemoveObserver must be enough to silence it.
  storage_->observer_manager()->AddObserver(observer.get());
  storage_->observer_manager()->AddObserver2(observer.get());
  storage_->observer_manager()->SetFlowObserver(observer.get());
  Load(song_, false);
  // Load waits for the completion notice alone. The last reports may still be on their way then,
  // so the test also waits for the load statistics before it compares.
  observer->done.Take();
  storage_->observer_manager()->RemoveObserver(observer.get());
  storage_->observer_manager()->RemoveObserver2(observer.get());
  storage_->observer_manager()->SetFlowObserver(nullptr);
  // One object plays all three observer roles, so the list also fixes the order between the
  // interfaces. The first number is the load's id where a report has one; "load stat 1 0 3" reads
  // as load 1, not local, code 3. Progress reaches 100 although the download got no reply.
  const std::vector<std::string> expected = {
      "load begin 1",   "search begin 0",   "flow begin 1",        "flow end 1 1",
      "search end 0 1", "search elapsed",   "search stat 1 0 1",   "download begin",
      "progress 1 0",   "progress 1 100",   "unanswered 1",        "no reply",
      "download end 0", "download elapsed", "download stat 1 0 0", "load elapsed 1",
      "load stat 1 0 3"};
  EXPECT_EQ(observer->reports, expected);
  Load(song_, false);
  // The second load would add reports if one of the registrations had survived the removal.
  EXPECT_EQ(observer->reports, expected);
}

TEST_F(OnlineLyrics, SearchRanksTheCandidates) {
  // By score the order is 6, 7, 5. Proposing "7" moves that id to the front, while "7x" is no
  // number and leaves the order by score. The candidate whose id is the number 8 has the best
  // score, 99, so it would come first if it weren't dropped.
  const std::string three =
      Candidate("\"5\"", 10) + "," + Candidate("\"6\"", 90) + "," + Candidate("\"7\"", 50);
  const struct {
    const char* what;
    TestNetwork::Reply reply;
    std::vector<int> ids;
    bool not_found;
  } cases[] = {
      {"the proposed one, then by score", SearchReply(200, three, "7"), {7, 6, 5}, false},
      {"a proposal that is no number", SearchReply(200, three, "7x"), {6, 7, 5}, false},
      {"an id that is no text",
       SearchReply(200, three + "," + Candidate("8", 99)),
       {6, 7, 5},
       false},
      {"not found", SearchReply(404, three), {}, true},
      {"a bad request", SearchReply(400, three), {}, false},
      {"no object", {.body = "[]"}, {}, false},
  };
  auto notify = zenmo::Make<SearchNotify>();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    network_->Answer("http://search", c.reply);
    // The keyword is escaped as UTF-8: the slash becomes %2F and the ü its two bytes, %C3%BC. A
    // search made this way is marked man=yes, whereas an automatic load sends man=no.
    EXPECT_GT(storage_->lyric_loader()->SearchLyric(L"a/ü", Ms(1), {}, notify.get()), 0);
    SearchNotify::Answer answer = notify->answers.Take();
    EXPECT_EQ(answer.ids, c.ids);
    EXPECT_EQ(answer.not_found, c.not_found);
    EXPECT_EQ(network_->requests.Take(),
              "http://search?ver=1&man=yes&client=pc&keyword=a%2F%C3%BC&duration=1"
              "&hash=00000000000000000000000000000000");
  }
}

TEST_F(OnlineLyrics, FailedDownloadLeavesTheOldFile) {
  const std::string packed = PackKrc(kLyric);
  const std::string content = base::Base64Encode(packed);
  // Each reply is broken at another stage: the Base64, the compressed stream, the KRC magic, the
  // status and a required field. The cut payload loses five bytes, which is the four-byte checksum
  // at the end of a zlib stream and one byte of the data before it.
  const struct {
    const char* what;
    TestNetwork::Reply reply;
  } cases[] = {
      {"no Base64", DownloadReply("####")},
      {"a cut payload", DownloadReply(base::Base64Encode(packed.substr(0, packed.size() - 5)))},
      {"no payload", DownloadReply(base::Base64Encode(kLyric))},
      {"another status", DownloadReply(content, 404)},
      {"no charset",
       {.body = R"({"status":200,"info":"","fmt":"krc","content":")" + content + "\"}"}},
      {"a lyric of gigabytes", DownloadReply(base::Base64Encode(PackKrc([] {
         // The text itself is moderate: 34,000 marks of five bytes are 170,000 bytes, less than
         // the 204,801 that RefusesHostileFiles has refused. Its length alone therefore doesn't
         // explain the refusal.
         std::string marks;
         for (int i = 0; i < 34'000; ++i) marks += "[1,1]";
         return marks;
       }())))},
  };
  base::FilePath target = WriteFile(L"Song.krc", "the old lyric");
  auto notify = zenmo::Make<DownNotify>();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    network_->Answer("http://download", c.reply);
    storage_->lyric_loader()->DownLyric(9, "key", Ms(0), target.value(), notify.get());
    EXPECT_TRUE(notify->answers.Take().empty());
    EXPECT_EQ(ReadFile(L"Song.krc"), "the old lyric");
    auto entries = std::filesystem::directory_iterator(folder_.AsUTF8());
    // Song.krc must be the single entry, so a failed download may not leave a temporary or
    // half-written file beside it.
    EXPECT_EQ(std::distance(begin(entries), end(entries)), 1);
  }

  // The same call with good content replaces the old file, which shows that the failures above
  // came from the replies.
  network_->Answer("http://download", DownloadReply(content));
  storage_->lyric_loader()->DownLyric(9, "key", Ms(0), target.value(), notify.get());
  EXPECT_EQ(notify->answers.Take(), target);
  EXPECT_NE(UnpackKrc(ReadFile(L"Song.krc")), "");
}

TEST_F(OnlineLyrics, TakesTheNextNameWhereAFolderIsInTheWay) {
  network_->Answer("http://download", DownloadReply(base::Base64Encode(PackKrc(kLyric))));
  // Writing a file below Song.krc makes that name a folder, so the download can't use it and puts
  // the number before the extension: Song(1).krc.
  WriteFile(L"Song.krc/file", "");
  auto notify = zenmo::Make<DownNotify>();
  storage_->lyric_loader()->DownLyric(9, "a&b#c\r\nd e", Ms(0), folder_.Append(L"Song.krc").value(),
                                      notify.get());
  EXPECT_EQ(notify->answers.Take(), folder_.Append(L"Song(1).krc"));
  // The key can't add anything to the request.
  EXPECT_EQ(network_->requests.Take(),
            "http://download?ver=1&client=pc&id=9&accesskey=a%26b%23c%0D%0Ad%20e&fmt=krc"
            "&charset=utf8");

  // The folder exists since the WriteFile above. The base name is nothing but an extension, and
  // must be used as it stands.
  const base::FilePath nameless = folder_.Append(L"Song.krc/.krc");
  storage_->lyric_loader()->DownLyric(8, "key", Ms(0), nameless.value(), notify.get());
  EXPECT_EQ(notify->answers.Take(), nameless);
}

TEST_F(OnlineLyrics, LongAndStrangeSongNamesCanBeStored) {
  network_->Answer("http://search", SearchReply(200, Candidate("\"-2000000000\"", 1)));
  network_->Answer("http://download", DownloadReply(base::Base64Encode(PackKrc(kLyric))));
  lyric::LyricAutoLoadInfo song = song_;
  // The length 11 is given because the literal holds a null character, at which the constructor
  // would otherwise stop. The 200 characters after it take three bytes each in UTF-8, 600 in all,
  // more than the 255 bytes that common file systems allow for a name.
  song.name = std::wstring(L"a/b:c?d\0 - ", 11) + std::wstring(200, L'歌');
  Loaded loaded = Load(song, false);
  ASSERT_EQ(loaded.code, lyric::kLyricFound);
  const std::wstring name = loaded.file->GetPath().BaseName().value();
  EXPECT_TRUE(name.starts_with(L"abcd - 歌"));
  // The song's name is what gets shortened; the hash, the id and the offset stay whole. Of the two
  // dashes, one separates and the other is the minus sign of the id.
  EXPECT_TRUE(name.ends_with(L"歌-" + base::UTF8ToWide(base::MD5DigestToBase16(song.song_hash)) +
                             L"--2000000000-00000000.krc"));
}

}  // namespace
