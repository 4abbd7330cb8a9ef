// Answers in which language a song is sung: from the store while that is young
// enough, else from the service.
#pragma once

#include <atomic>

#include "deferred/include/song_language_loader.h"
#include "deferred/language/song_language_model.h"
#include "deferred/language/song_language_requester.h"
#include "deferred/online/pending_requests.h"

namespace lyric::internal {

// Works on its runner; the host asks on any thread.
class SongLanguageLoader : public ISongLanguageLoader,
                           public base::RefCountedThreadSafe<SongLanguageLoader> {
 public:
  SongLanguageLoader(const base::WeakPtr<LyricConfigManager>& config,
                     const scoped_refptr<ISongLanguagePersistenceContext>& store,
                     const scoped_refptr<base::SequencedTaskRunner>& runner,
                     const scoped_refptr<INetworkContext>& network);

  int AsyncRequestSongLanguage(const base::MD5Digest& song_hash,
                               ISongLanguageLoadResponser* responser) override;
  std::wstring GetSongLanguageName(SongLanguage language) override;
  SongLanguage GetSongLanguageByName(const std::wstring& name) override;

  // Lets go of all who wait, and takes no more requests.
  void Shutdown() { responsers_.Close(); }

 private:
  friend class base::RefCountedThreadSafe<SongLanguageLoader>;
  ~SongLanguageLoader() override = default;

  struct Request {
    int id;
    base::MD5Digest song_hash;
  };
  // Again and again until the model is loaded.
  void QuerySongLanguage(const Request& request);
  void OnRequestDone(const Request& request, bool stored, bool ok, SongLanguage language);
  void Answer(int id, SongLanguage language);

  const base::WeakPtr<LyricConfigManager> config_;
  const scoped_refptr<base::SequencedTaskRunner> runner_;
  const scoped_refptr<SongLanguageModel> model_;
  const scoped_refptr<SongLanguageResquester> requester_;
  // Tasks and the host's network may outlive the storage: they know only the ids.
  PendingRequests<scoped_refptr<ISongLanguageLoadResponser>> responsers_;
  std::atomic<int> last_id_ = 0;
  base::WeakPtrFactory<SongLanguageLoader> weak_factory_{this};
};

}  // namespace lyric::internal
