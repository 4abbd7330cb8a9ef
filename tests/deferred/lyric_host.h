// A small host for the lyrics library: a network that answers by itself, stores
// in memory, three runners and a lyric folder of its own.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <mutex>
#include <string>

#include "common/unknown.h"
#include "deferred/include/lyric_comment_loader.h"
#include "deferred/include/lyric_config_manager.h"
#include "deferred/include/lyric_loader.h"
#include "deferred/include/lyric_local_manager.h"
#include "deferred/include/lyric_observer_manager.h"
#include "deferred/include/lyric_storage.h"
#include "deferred/include/song_language_loader.h"
#include "tests/deferred/mailbox.h"

// Answers on a thread of its own.
class TestNetwork : public zenmo::Implements<lyric::INetworkContext> {
 public:
  struct Reply {
    lyric::NetworkErrorType type = lyric::NetworkErrorType::kReplied;
    std::string body;
  };

  // Requests whose URL begins so get the reply, others are refused.
  void Answer(const std::string& url, Reply reply);

  bool HttpGet(const std::string& url, int timeout_ms,
               lyric::INetworkResponser* responser) override;
  bool HttpPost(const std::string& url, int timeout_ms, const char* body, int length,
                lyric::INetworkResponser* responser) override;

  Mailbox<std::string> requests;  // URLs
  Mailbox<std::string> posted;    // bodies

 private:
  std::mutex lock_;
  std::map<std::string, Reply> replies_;
  scoped_refptr<base::SequencedTaskRunner> thread_ = base::NewThreadTaskRunner("network");
};

class TestLyricStore : public zenmo::Implements<lyric::ILyricPersistenceContext> {
 public:
  void Prepare() override {}
  bool Insert(const base::MD5Digest* key, const lyric::LyricInfo* info) override;
  bool Update(const base::MD5Digest* key, const lyric::LyricInfo* info) override;
  bool Delete(const base::MD5Digest* key) override;
  void QueryAll(lyric::ILyricInfoPersistenceQueryResponser* responser) override;
  void DeleteAll() override {}

  // What it holds when it is asked.
  std::vector<std::shared_ptr<lyric::LyricInfo>> records;
  // A slow store leaves the answer to the test.
  bool is_slow = false;
  scoped_refptr<lyric::ILyricInfoPersistenceQueryResponser> waiting;
  Mailbox<lyric::LyricInfo> inserted;
  Mailbox<lyric::LyricInfo> updated;
  Mailbox<base::FilePath> deleted;
};

class TestLanguageStore : public zenmo::Implements<lyric::ISongLanguagePersistenceContext> {
 public:
  void Prepare() override {}
  bool Insert(const lyric::SongLanguageInfo* info) override;
  bool Update(const base::MD5Digest* hash, const lyric::SongLanguageInfo* info) override;
  void QueryAll(lyric::ISongLanguagePersistenceQueryResponser* responser) override;

  std::vector<lyric::SongLanguageInfo> records;
  bool is_slow = false;
  scoped_refptr<lyric::ISongLanguagePersistenceQueryResponser> waiting;
  Mailbox<lyric::SongLanguageInfo> inserted;
  Mailbox<lyric::SongLanguageInfo> updated;
};

// How an automatic load ended.
struct Loaded {
  int id = 0;
  int code = -1;
  scoped_refptr<lyric::LyricFile> file;
  bool locally = false;
};

class LoadNotify : public zenmo::Implements<lyric::LyricAutoLoadCompletedNotify> {
 public:
  void OnAutoLoadCompleted(int id, int code, lyric::LyricFile* file, bool locally) override {
    if (before_return) before_return();
    loaded.Put({id, code, file, locally});
  }
  std::function<void()> before_return;
  Mailbox<Loaded> loaded;
};

class LyricHostTest : public testing::Test {
 protected:
  LyricHostTest();
  ~LyricHostTest() override;

  // Once the stores hold what they should.
  void Init();
  // Loads one song and waits for the answer.
  Loaded Load(const lyric::LyricAutoLoadInfo& song, bool local_only);

  std::string ReadFile(const std::wstring& name) const;
  base::FilePath WriteFile(const std::wstring& name, std::string_view contents) const;

  const base::FilePath folder_;
  const scoped_refptr<TestNetwork> network_ = zenmo::Make<TestNetwork>();
  const scoped_refptr<TestLyricStore> lyric_store_ = zenmo::Make<TestLyricStore>();
  const scoped_refptr<TestLanguageStore> language_store_ = zenmo::Make<TestLanguageStore>();
  const scoped_refptr<base::SequencedTaskRunner> first_ = base::NewThreadTaskRunner("first");
  const scoped_refptr<base::SequencedTaskRunner> second_ = base::NewThreadTaskRunner("second");
  const scoped_refptr<base::SequencedTaskRunner> third_ = base::NewThreadTaskRunner("third");
  std::unique_ptr<lyric::LyricStorage> storage_ = std::make_unique<lyric::LyricStorage>();
};

base::MD5Digest HashOf(std::string_view text);

// The content of a KRC file, packed without the library.
std::string PackKrc(std::string_view text);
// Empty when it is none.
std::string UnpackKrc(std::string_view payload);
