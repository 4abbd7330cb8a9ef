/*
 * Runs the lyrics library against a network, stores and a folder that the tests control.
 * LyricHostTest::Init hands these and three runners to the storage and sets the service URLs; Load
 * then turns an asynchronous load into a blocking call by waiting on a mailbox. TestNetwork picks
 * a prepared reply by the beginning of the URL and delivers it from its own thread, while the
 * stores put what they are told to write into mailboxes for the test to take.
 */
#include "tests/deferred/lyric_host.h"

#include <stdlib.h>
#include <zlib.h>

#include <filesystem>

#include "platform/base/files.h"

namespace {

base::FilePath NewFolder() {
  std::string folder = (std::filesystem::temp_directory_path() / "lyrics-XXXXXX").string();
  return base::FilePath::FromUTF8(mkdtemp(folder.data()));
}

// The default key: the bytes 0 to 15.
void Scramble(std::string* payload) {
  // Skips the four bytes of the magic: byte 4 is XORed with 0, byte 5 with 1, and byte 20 with 0
  // again. XOR undoes itself, so the same loop serves PackKrc and UnpackKrc.
  for (size_t i = 4; i < payload->size(); ++i) (*payload)[i] ^= static_cast<char>((i - 4) % 16);
}

}  // namespace

void TestNetwork::Answer(const std::string& url, Reply reply) {
  std::lock_guard hold(lock_);
  replies_[url] = std::move(reply);
}

bool TestNetwork::HttpGet(const std::string& url, int timeout_ms,
                          lyric::INetworkResponser* responser) {
  std::lock_guard hold(lock_);
  // The map is walked in key order and the first match wins, so of two prefixes that both fit, the
  // shorter one gives the reply.
  for (const auto& [begin, reply] : replies_) {
    if (!url.starts_with(begin)) continue;
    requests.Put(url);
    // The task owns a copy of the reply, because Answer may replace the map entry before it runs,
    // and its reference keeps the responser alive until then.
    return thread_->PostTask(
        FROM_HERE, [reply = reply, held = scoped_refptr<lyric::INetworkResponser>(responser)] {
          held->OnResponse(reply.type, reply.body.data(), static_cast<int>(reply.body.size()));
        });
  }
  return false;
}

bool TestNetwork::HttpPost(const std::string& url, int timeout_ms, const char* body, int length,
                           lyric::INetworkResponser* responser) {
  // The body is recorded even if HttpGet then refuses the URL. The lock isn't taken here, since
  // HttpGet takes it and a std::mutex can't be locked twice by one thread.
  posted.Put(std::string(body, length));
  return HttpGet(url, timeout_ms, responser);
}

bool TestLyricStore::Insert(const base::MD5Digest* key, const lyric::LyricInfo* info) {
  EXPECT_EQ(*key, info->path_digest);
  inserted.Put(*info);
  return true;
}

bool TestLyricStore::Update(const base::MD5Digest* key, const lyric::LyricInfo* info) {
  EXPECT_EQ(*key, info->path_digest);
  updated.Put(*info);
  return true;
}

bool TestLyricStore::Delete(const base::MD5Digest* key) {
  deleted.Put(reinterpret_cast<const lyric::LyricInfo*>(key)->path);
  return true;
}

void TestLyricStore::QueryAll(lyric::ILyricInfoPersistenceQueryResponser* responser) {
  if (is_slow) {
    waiting = responser;
  } else {
    responser->OnQueryResult(records);
  }
}

bool TestLanguageStore::Insert(const lyric::SongLanguageInfo* info) {
  inserted.Put(*info);
  return true;
}

bool TestLanguageStore::Update(const base::MD5Digest* hash, const lyric::SongLanguageInfo* info) {
  EXPECT_EQ(*hash, info->hash);
  updated.Put(*info);
  return true;
}

void TestLanguageStore::QueryAll(lyric::ISongLanguagePersistenceQueryResponser* responser) {
  if (is_slow) {
    waiting = responser;
  } else {
    responser->OnQueryResult(records);
  }
}

LyricHostTest::LyricHostTest() : folder_(NewFolder()) {}

LyricHostTest::~LyricHostTest() {
  // The service is shut down while the folder, the stores and the runners still exist; the folder
  // goes after that.
  if (storage_) storage_->ShutdownService();
  base::DeleteFile(folder_, true);
}

void LyricHostTest::Init() {
  storage_->Init(network_.get(), lyric_store_.get(), language_store_.get(), first_.get(),
                 second_.get(), third_.get());
  lyric::ILyricConfigManager* config = storage_->config();
  config->SetLyricFolder(folder_.value());
  config->SetSearchUrl("http://search");
  config->SetDownloadUrl("http://download");
  config->SetCommentUrl("http://comments");
  config->SetSongLanguageUrl("http://languages");
}

Loaded LyricHostTest::Load(const lyric::LyricAutoLoadInfo& song, bool local_only) {
  auto notify = zenmo::Make<LoadNotify>();
  int id = storage_->lyric_loader()->AutoLoadLyric(song, local_only, notify.get());
  // Waits up to 30 seconds. After a time-out the test has failed and gets a default Loaded, with
  // code -1 and no file.
  Loaded loaded = notify->loaded.Take();
  EXPECT_EQ(loaded.id, id);
  return loaded;
}

std::string LyricHostTest::ReadFile(const std::wstring& name) const {
  std::string contents;
  EXPECT_TRUE(base::ReadFileToString(folder_.Append(name), &contents))
      << base::FilePath(name).AsUTF8();
  return contents;
}

base::FilePath LyricHostTest::WriteFile(const std::wstring& name, std::string_view contents) const {
  base::FilePath path = folder_.Append(name);
  EXPECT_TRUE(base::CreateDirectory(path.DirName()) && base::ReplaceFile(path, contents));
  return path;
}

base::MD5Digest HashOf(std::string_view text) {
  base::MD5Digest hash;
  base::MD5Sum(text.data(), text.size(), &hash);
  return hash;
}

std::string PackKrc(std::string_view text) {
  uLongf length = compressBound(text.size());
  std::string payload = "krc1" + std::string(length, '\0');
  compress(reinterpret_cast<Bytef*>(payload.data() + 4), &length,
           reinterpret_cast<const Bytef*>(text.data()), text.size());
  payload.resize(4 + length);
  Scramble(&payload);
  return payload;
}

std::string UnpackKrc(std::string_view payload) {
  if (!payload.starts_with("krc")) return {};
  std::string body(payload);
  Scramble(&body);
  // Text of more than 1 MiB doesn't fit, which makes uncompress fail and the result empty.
  std::string text(1 << 20, '\0');
  uLongf length = text.size();
  int result = uncompress(reinterpret_cast<Bytef*>(text.data()), &length,
                          reinterpret_cast<const Bytef*>(body.data() + 4), body.size() - 4);
  return result == Z_OK ? text.substr(0, length) : std::string();
}
