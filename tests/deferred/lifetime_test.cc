// Hosts that let go of the storage at odd times, or bring less than everything.
#include "platform/base/waitable_event.h"
#include "tests/deferred/lyric_host.h"

namespace {

TEST_F(LyricHostTest, StorageMayGoInsideANotify) {
  for (bool shut_down_first : {false, true}) {
    SCOPED_TRACE(shut_down_first);
    if (!storage_) storage_ = std::make_unique<lyric::LyricStorage>();
    Init();
    auto notify = zenmo::Make<LoadNotify>();
    lyric::ILyricLoader* loader = storage_->lyric_loader();
    notify->before_return = [&] {
      if (!storage_) return;
      if (shut_down_first) {
        storage_->ShutdownService();
        EXPECT_EQ(loader->AutoLoadLyric({}, true, notify.get()), -1);
        EXPECT_EQ(loader->SearchLyric(L"a", {}, {}, nullptr), -1);
        EXPECT_EQ(loader->DownLyric(1, "a", {}, L"a", nullptr), -1);
      }
      storage_ = nullptr;
    };
    loader->AutoLoadLyric({.name = L"A - Song"}, true, notify.get());
    notify->loaded.Take();
  }
}

// What the service does goes on in replies that find nobody any more.
TEST_F(LyricHostTest, StorageMayGoWhileRequestsRun) {
  auto notify = zenmo::Make<LoadNotify>();
  network_->Answer("http://search", {});
  for (int i = 0; i < 200; ++i) {
    storage_ = std::make_unique<lyric::LyricStorage>();
    Init();
    for (int n = 0; n < 3; ++n) {
      storage_->lyric_loader()->AutoLoadLyric({.name = L"A - Song"}, n == 0, notify.get());
    }
    storage_ = nullptr;
  }
}

TEST_F(LyricHostTest, ALanguageThatIsNeverAnsweredHoldsNobodyAfterTheStorage) {
  class Waiting : public zenmo::Implements<lyric::ISongLanguageLoadResponser> {
   public:
    void OnSongLanguageLoaded(int, bool, lyric::SongLanguage) override {}
  };
  base::WaitableEvent busy(true, false);
  Init();
  third_->PostTask(FROM_HERE, [&] { busy.Wait(); });
  const auto waiting = zenmo::Make<Waiting>();
  storage_->song_language_loader()->AsyncRequestSongLanguage(HashOf("a"), waiting.get());
  storage_ = nullptr;
  waiting->AddRef();
  EXPECT_EQ(waiting->Release(), 1u);
  busy.Signal();
  third_->Stop();
}

TEST_F(LyricHostTest, CopiesShareTheService) {
  lyric::LyricStorage empty;
  empty.ShutdownService();
  EXPECT_EQ(empty.config(), nullptr);
  EXPECT_EQ(empty.lyric_loader(), nullptr);
  EXPECT_EQ(empty.vote(), nullptr);

  Init();
  lyric::ILyricConfigManager* config = storage_->config();
  Init();
  lyric::LyricStorage& itself = *storage_;
  *storage_ = itself;
  lyric::LyricStorage copy(*storage_);
  empty = copy;
  storage_ = nullptr;
  EXPECT_EQ(copy.config(), config);
  EXPECT_EQ(empty.config(), config);
  EXPECT_EQ(config->GetSearchUrl(), "http://search");
  copy.ShutdownService();
  EXPECT_EQ(empty.lyric_loader()->AutoLoadLyric({}, true, nullptr), -1);
}

TEST_F(LyricHostTest, WorksWithoutContexts) {
  class Added : public zenmo::Implements<lyric::ILyricAddedNotify> {
   public:
    void OnLyricAdded(bool added, const base::MD5Digest&) override { answers.Put(added); }
    Mailbox<bool> answers;
  };
  class Language : public zenmo::Implements<lyric::ISongLanguageLoadResponser> {
   public:
    void OnSongLanguageLoaded(int, bool, lyric::SongLanguage language) override {
      answers.Put(language);
    }
    Mailbox<int> answers;
  };
  storage_->Init(nullptr, nullptr, nullptr, first_.get(), second_.get(), third_.get());
  storage_->config()->SetSearchUrl("http://search");
  EXPECT_EQ(Load({.name = L"A - Song"}, false).code, lyric::kNoLyric);
  EXPECT_EQ(storage_->lyric_loader()->SearchLyric(L"A", {}, {}, nullptr), -1);
  EXPECT_FALSE(storage_->lyric_comment_loader()->AsyncRequestCommentCount({}, {}, nullptr));

  auto added = zenmo::Make<Added>();
  storage_->lyric_loader()->GetLocalManager()->AsyncAddLyric(WriteFile(L"a.krc", PackKrc("[id:1]")),
                                                             added.get());
  EXPECT_FALSE(added->answers.Take());
  auto language = zenmo::Make<Language>();
  EXPECT_EQ(storage_->song_language_loader()->AsyncRequestSongLanguage(HashOf("a"), language.get()),
            1);
  EXPECT_EQ(language->answers.Take(), lyric::kOtherLanguage);
}

TEST_F(LyricHostTest, RefusesEverythingWithoutRunners) {
  storage_->Init(network_.get(), lyric_store_.get(), language_store_.get(), nullptr, nullptr,
                 nullptr);
  auto notify = zenmo::Make<LoadNotify>();
  EXPECT_EQ(storage_->lyric_loader()->AutoLoadLyric({}, true, notify.get()), -1);
  EXPECT_EQ(storage_->lyric_loader()->SearchLyric(L"A", {}, {}, nullptr), -1);
  EXPECT_EQ(storage_->lyric_loader()->DownLyric(1, "a", {}, L"a", nullptr), -1);
  EXPECT_FALSE(storage_->lyric_comment_loader()->AsyncUpdateCommentCount({}, 1));
  storage_->lyric_loader()->GetLocalManager()->AsyncAddLyric(folder_, nullptr);
}

}  // namespace
