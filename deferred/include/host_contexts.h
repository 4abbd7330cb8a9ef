// What the host does for the lyrics library: it sends requests and keeps
// records. The library holds references on the contexts, calls them from its
// runners, and never waits for an answer.
//
//   class Store : public zenmo::Implements<lyric::ILyricPersistenceContext> { ... };
//   auto store = zenmo::Make<Store>();         // both of common/unknown.h
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "deferred/include/lyric_info.h"
#include "deferred/include/song_language.h"
#include "platform/win32/unknown.h"

namespace lyric {

enum class NetworkErrorType : int32_t {
  kNoReply = 0,
  kTimedOut = 1,
  kCancelled = 2,
  kReplied = 3,  // with the reply's body
};

struct INetworkResponser : IUnknown {
  // Any thread. The bytes may go once it has returned; null or a length of 0
  // or less is an empty reply.
  virtual void OnResponse(NetworkErrorType type, const char* body, int length) = 0;

 protected:
  ~INetworkResponser() = default;
};

// True promises one call of OnResponse, however the request ends; whoever
// answers later holds a reference on the responser until then. False: there
// will be none. URLs are complete.
struct INetworkContext : IUnknown {
  virtual void Reserved3() {}
  virtual void Reserved4() {}
  virtual void Reserved5() {}
  virtual bool HttpGet(const std::string& url, int timeout_ms, INetworkResponser* responser) = 0;
  virtual bool HttpPost(const std::string& url, int timeout_ms, const char* body, int length,
                        INetworkResponser* responser) = 0;

 protected:
  ~INetworkContext() = default;
};

struct ILyricInfoPersistenceQueryResponser : IUnknown {
  // Once, from any thread, with all records.
  virtual void OnQueryResult(const std::vector<std::shared_ptr<LyricInfo>>& records) = 0;

 protected:
  ~ILyricInfoPersistenceQueryResponser() = default;
};

// The table of lyric files. The key is the record's path digest, its first
// member: a pointer to it points at the whole record.
struct ILyricPersistenceContext : IUnknown {
  // Before the first QueryAll.
  virtual void Prepare() = 0;
  // These three tell whether the store did it. What they get is valid for the
  // call.
  virtual bool Insert(const base::MD5Digest* key, const LyricInfo* info) = 0;
  virtual bool Update(const base::MD5Digest* key, const LyricInfo* info) = 0;
  virtual bool Delete(const base::MD5Digest* key) = 0;
  virtual void QueryAll(ILyricInfoPersistenceQueryResponser* responser) = 0;
  virtual void DeleteAll() = 0;

 protected:
  ~ILyricPersistenceContext() = default;
};

struct ISongLanguagePersistenceQueryResponser : IUnknown {
  // Once, from any thread, with all records.
  virtual void OnQueryResult(const std::vector<SongLanguageInfo>& records) = 0;

 protected:
  ~ISongLanguagePersistenceQueryResponser() = default;
};

// The table of song languages. The key is the song's hash.
struct ISongLanguagePersistenceContext : IUnknown {
  virtual void Prepare() = 0;
  virtual bool Insert(const SongLanguageInfo* info) = 0;
  virtual bool Update(const base::MD5Digest* hash, const SongLanguageInfo* info) = 0;
  virtual void Reserved6() {}
  virtual void QueryAll(ISongLanguagePersistenceQueryResponser* responser) = 0;

 protected:
  ~ISongLanguagePersistenceContext() = default;
};

}  // namespace lyric
