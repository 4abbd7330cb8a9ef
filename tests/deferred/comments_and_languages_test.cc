#include <thread>

#include "deferred/include/lyric_upload_manager.h"
#include "deferred/include/lyric_vote_manager.h"
#include "platform/base/values.h"
#include "tests/deferred/lyric_host.h"

namespace {

class CountNotify : public zenmo::Implements<lyric::ILyricCommentLoadResponser> {
 public:
  void OnCommentCount(const base::MD5Digest& hash, int count) override { counts.Put(count); }
  Mailbox<int> counts;
};

TEST_F(LyricHostTest, CommentCountsAreAskedForOnce) {
  Init();
  const std::vector<base::MD5Digest> songs = {HashOf("a"), HashOf("b"), HashOf("c"), HashOf("d")};
  std::string body = "{\"status\":1";
  std::string list;
  for (int i = 0; i < 3; ++i) {
    std::string hash = base::MD5DigestToBase16(songs[i]);
    body += ",\"" + hash + "\":" + std::to_string(10 + i);
    list += (i > 0 ? "," : "") + hash;
  }
  network_->Answer("http://comments",
                   {.body = body + ",\"" + base::MD5DigestToBase16(songs[3]) + "\":\"13\"}"});
  lyric::ILyricCommentLoader* loader = storage_->lyric_comment_loader();
  auto notify = zenmo::Make<CountNotify>();
  const std::vector<base::MD5Digest> first_three(songs.begin(), songs.begin() + 3);

  EXPECT_TRUE(loader->AsyncRequestCommentCount(first_three, songs[1], notify.get()));
  EXPECT_EQ(notify->counts.Take(), 11);
  EXPECT_EQ(network_->requests.Take(), "http://comments?r=comments/getcommentsnum&hash=" + list);
  EXPECT_TRUE(loader->AsyncRequestCommentCount(first_three, songs[0], notify.get()));
  EXPECT_TRUE(loader->AsyncUpdateCommentCount(songs[2], 99));
  EXPECT_TRUE(loader->AsyncRequestCommentCount({}, songs[2], notify.get()));
  EXPECT_EQ(notify->counts.Take(), 10);
  EXPECT_EQ(notify->counts.Take(), 99);
  EXPECT_TRUE(network_->requests.TakeAll().empty());

  // Nothing to ask for: no answer. A count that is no number: none.
  EXPECT_TRUE(loader->AsyncRequestCommentCount(first_three, songs[3], notify.get()));
  EXPECT_TRUE(loader->AsyncRequestCommentCount(songs, songs[3], notify.get()));
  EXPECT_EQ(notify->counts.Take(), 0);
  EXPECT_EQ(network_->requests.TakeAll().size(), 1u);
  EXPECT_FALSE(loader->AsyncRequestCommentCount(songs, songs[3], nullptr));
}

struct Language {
  int id = 0;
  bool ok = false;
  int number = -1;
  bool operator==(const Language&) const = default;
};
class LanguageNotify : public zenmo::Implements<lyric::ISongLanguageLoadResponser> {
 public:
  void OnSongLanguageLoaded(int id, bool ok, lyric::SongLanguage language) override {
    languages.Put({id, ok, language});
  }
  Mailbox<Language> languages;
};

TEST_F(LyricHostTest, SongLanguagesComeFromTheServiceOrTheStore) {
  const base::MD5Digest young = HashOf("young"), old = HashOf("old"), unknown = HashOf("unknown");
  const base::Time now = base::Time::Now();
  language_store_->records = {{young, 4, now - base::TimeDelta::FromDays(179)},
                              {old, 4, now - base::TimeDelta::FromDays(181)},
                              {young, 5, now}};
  Init();
  lyric::ILyricConfigManager* config = storage_->config();
  config->SetAppId(1005);
  config->SetClientVersion(8000);
  config->SetMid("the machine");
  config->SetSongLanguageKey("secret");
  network_->Answer("http://languages", {.body = R"({"status":1,"data":[{"language":" 粤语 "}]})"});
  lyric::ISongLanguageLoader* loader = storage_->song_language_loader();
  auto notify = zenmo::Make<LanguageNotify>();

  EXPECT_EQ(loader->AsyncRequestSongLanguage(unknown, notify.get()), 1);
  EXPECT_EQ(notify->languages.Take(), (Language{1, true, 1}));
  EXPECT_EQ(language_store_->inserted.Take().hash, unknown);
  const std::string body = network_->posted.Take();
  auto root = base::JSONReader::Read(body);
  ASSERT_TRUE(root && root->AsDictionary()) << body;
  int time = 0;
  std::string key;
  EXPECT_TRUE(root->AsDictionary()->GetInteger("clienttime", &time));
  EXPECT_TRUE(root->AsDictionary()->GetString("key", &key));
  EXPECT_NEAR(time, now.ToTimeT(), 60);
  EXPECT_EQ(key, base::MD5String("1005secret8000" + std::to_string(time)));
  EXPECT_EQ(body, "{\"appid\":1005,\"clienttime\":" + std::to_string(time) +
                      ",\"clientver\":8000,\"data\":[{\"audio_id\":0,\"hash\":\"" +
                      base::MD5DigestToBase16(unknown) + "\"}],\"key\":\"" + key +
                      "\",\"mid\":\"the machine\"}");

  loader->AsyncRequestSongLanguage(young, notify.get());
  EXPECT_EQ(notify->languages.Take(), (Language{2, true, 4}));
  EXPECT_TRUE(network_->posted.TakeAll().empty());
  loader->AsyncRequestSongLanguage(old, notify.get());
  EXPECT_EQ(notify->languages.Take(), (Language{3, true, 1}));
  EXPECT_EQ(language_store_->updated.Take().hash, old);

  EXPECT_EQ(loader->AsyncRequestSongLanguage({}, notify.get()), -1);
  EXPECT_EQ(loader->AsyncRequestSongLanguage(HashOf(""), notify.get()), -1);
  EXPECT_EQ(loader->AsyncRequestSongLanguage(old, nullptr), -1);
}

TEST_F(LyricHostTest, SongLanguagesWaitForASlowStore) {
  language_store_->is_slow = true;
  Init();
  auto notify = zenmo::Make<LanguageNotify>();
  storage_->song_language_loader()->AsyncRequestSongLanguage(HashOf("a"), notify.get());
  // Runs behind the request's first try.
  language_store_->waiting->OnQueryResult({{HashOf("a"), 9, base::Time::Now()}});
  EXPECT_EQ(notify->languages.Take(), (Language{1, true, 9}));
  EXPECT_TRUE(network_->posted.TakeAll().empty());
}

TEST_F(LyricHostTest, AShutdownSendsNoQueuedLanguageRequests) {
  Init();
  network_->Answer("http://languages", {});
  Mailbox<bool> gate;
  third_->PostTask(FROM_HERE, [&gate] { gate.Take(); });
  auto notify = zenmo::Make<LanguageNotify>();
  const auto request = [&] {
    return storage_->song_language_loader()->AsyncRequestSongLanguage(HashOf("a"), notify.get());
  };
  for (int i = 0; i < 100; ++i) request();
  std::thread shutdown([this] { storage_->ShutdownService(); });
  while (request() != -1) std::this_thread::yield();
  gate.Put(true);
  shutdown.join();
  EXPECT_EQ(network_->posted.TakeAll().size(), 0u);
}

TEST_F(LyricHostTest, SongLanguageFailuresAnswerOther) {
  Init();
  using lyric::NetworkErrorType;
  const std::string good = R"({"status":1,"data":[{"language":"国语"}]})";
  const struct {
    const char* what;
    TestNetwork::Reply reply;
    int stored;
  } cases[] = {
      {"a name that nobody knows", {.body = R"({"status":1,"data":[{"language":"English"}]})"}, 1},
      {"another status", {.body = R"({"status":0,"data":[{"language":"国语"}]})"}, 0},
      {"no data", {.body = R"({"status":1,"data":[]})"}, 0},
      {"no reply", {NetworkErrorType::kTimedOut, good}, 0},
      {"no JSON", {.body = "<html>"}, 0},
  };
  auto notify = zenmo::Make<LanguageNotify>();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    network_->Answer("http://languages", c.reply);
    storage_->song_language_loader()->AsyncRequestSongLanguage(HashOf(c.what), notify.get());
    EXPECT_EQ(notify->languages.Take().number, lyric::kOtherLanguage);
    EXPECT_EQ(language_store_->inserted.TakeAll().size(), static_cast<size_t>(c.stored));
  }
  EXPECT_EQ(storage_->song_language_loader()->GetSongLanguageName(30), L"匈牙利语");
  EXPECT_EQ(storage_->song_language_loader()->GetSongLanguageByName(L" 匈牙利语 "), 30);
  for (int number : {-1, 31, 32}) {
    EXPECT_EQ(storage_->song_language_loader()->GetSongLanguageName(number), L"其他");
  }
}

TEST_F(LyricHostTest, VotesAndUploadsSendNothing) {
  Init();
  network_->Answer("", {});
  const base::MD5Digest hash = HashOf("a");
  storage_->vote()->AsyncVote1(L"a", 1, hash, 1, 1, 1, 1);
  storage_->vote()->AsyncVote2(L"a", 1, hash, 1, 1, 1);
  storage_->vote()->AsyncVote3(L"a", 1, hash, 1, 1, 1);
  lyric::ILyricUploadManager* uploader = storage_->uploader();
  EXPECT_FALSE(uploader->AsyncCanUploadLyric(1, 1, 1, L"a", L"b", 1, hash, nullptr));
  EXPECT_FALSE(uploader->AsyncUploadLyric(1, 1, 1, 1, L"a", L"b", L"c", 1, hash, {'x'}, nullptr));
  storage_->ShutdownService();
  EXPECT_TRUE(network_->requests.TakeAll().empty());
}

}  // namespace
