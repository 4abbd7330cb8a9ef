/*
 * Takes requests on any thread, files each responser under a new id and carries only the id and
 * the hash to the runner. There QuerySongLanguage waits for the model, answers from a record that
 * is young enough, or else has the requester ask the service, whose result passes through
 * OnRequestDone into the model. Answer takes the responser out by its id, so a request is answered
 * once at most.
 */
#include "deferred/language/song_language_loader.h"

#include "common/unknown.h"
#include "deferred/language/song_languages.h"
#include "deferred/song_hash.h"

namespace lyric::internal {
namespace {

constexpr base::TimeDelta kModelRetry = base::TimeDelta::FromMilliseconds(500);

}  // namespace

SongLanguageLoader::SongLanguageLoader(const base::WeakPtr<LyricConfigManager>& config,
                                       const scoped_refptr<ISongLanguagePersistenceContext>& store,
                                       const scoped_refptr<base::SequencedTaskRunner>& runner,
                                       const scoped_refptr<INetworkContext>& network)
    : config_(config),
      runner_(runner),
      model_(zenmo::Make<SongLanguageModel>(store, runner)),
      requester_(zenmo::Make<SongLanguageResquester>(network, config, runner)) {
  model_->Load();
}

int SongLanguageLoader::AsyncRequestSongLanguage(const base::MD5Digest& song_hash,
                                                 ISongLanguageLoadResponser* responser) {
  // Without a runner the model's Load returns early and a store would never count as loaded, so
  // such requests have to end here.
  if (!runner_ || !responser || IsAbsent(song_hash)) return -1;
  const int id = ++last_id_;
  // Filed before the task is posted: the runner may reach the request before PostTask returns, and
  // Answer would find nobody.
  if (!responsers_.Add(id, responser)) return -1;
  bool posted = runner_->PostTask("lyric::internal::SongLanguageLoader::AsyncRequestSongLanguage",
                                  base::Bind(&SongLanguageLoader::QuerySongLanguage,
                                             weak_factory_.GetWeakPtr(), Request{id, song_hash}));
  if (!posted) responsers_.Take(id);
  return posted ? id : -1;
}

void SongLanguageLoader::QuerySongLanguage(const Request& request) {
  if (responsers_.closed()) return;
  if (!model_->loaded()) {
    runner_->PostDelayedTask(
        "lyric::internal::SongLanguageLoader::QuerySongLanguage",
        base::Bind(&SongLanguageLoader::QuerySongLanguage, weak_factory_.GetWeakPtr(), request),
        kModelRetry);
    return;
  }
  const SongLanguageInfo* stored = model_->Find(request.song_hash);
  if (stored) {
    scoped_refptr<LyricConfigManager> config = config_.Lock();
    if (!config) return;
    // With a period of 7 days, a record 3 days old is answered from memory, while one of exactly 7
    // days is asked for again.
    if (base::Time::Now() - stored->time < config->GetPeriod3()) {
      Answer(request.id, stored->language);
      return;
    }
  }
  bool sent = requester_->Request(
      request.song_hash, base::Bind(&SongLanguageLoader::OnRequestDone, weak_factory_.GetWeakPtr(),
                                    request, stored != nullptr));
  if (!sent) Answer(request.id, kOtherLanguage);
}

void SongLanguageLoader::OnRequestDone(const Request& request, bool stored, bool ok,
                                       SongLanguage language) {
  // `stored` tells how things stood when the request was sent. If two requests for an unknown song
  // overlap, the second Insert finds the first one's record and leaves it. After a failure an old
  // record stays as it is, but the answer is kOtherLanguage.
  if (ok && stored) model_->Update(request.song_hash, language);
  if (ok && !stored) model_->Insert(request.song_hash, language);
  Answer(request.id, language);
}

void SongLanguageLoader::Answer(int id, SongLanguage language) {
  if (auto responser = responsers_.Take(id)) responser->OnSongLanguageLoaded(id, true, language);
}

std::wstring SongLanguageLoader::GetSongLanguageName(SongLanguage language) {
  return internal::GetSongLanguageName(language);
}

SongLanguage SongLanguageLoader::GetSongLanguageByName(const std::wstring& name) {
  return internal::GetSongLanguageByName(name);
}

}  // namespace lyric::internal
