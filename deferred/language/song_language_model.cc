/*
 * Mirrors the host's store of song languages in a map. Load queries the store, and the records
 * come back through a task on the runner, which fills the map and sets loaded_. From then on Find
 * reads memory alone, while Insert and Update change the map first and then pass the same record
 * to the store.
 */
#include "deferred/language/song_language_model.h"

#include "deferred/query_responser.h"

namespace lyric::internal {

SongLanguageModel::SongLanguageModel(scoped_refptr<ISongLanguagePersistenceContext> store,
                                     scoped_refptr<base::SequencedTaskRunner> runner)
    : store_(std::move(store)), runner_(std::move(runner)), loaded_(!store_) {}

void SongLanguageModel::Load() {
  if (!store_ || !runner_) return;
  store_->Prepare();
  auto responser = zenmo::Make<SongLanguagePersistenceQueryResponserHelper>(
      [self = weak_factory_.GetWeakPtr()](const std::vector<SongLanguageInfo>& records) {
        // The store may answer after the model is gone. The reference held here keeps runner_
        // alive for the post; the task itself holds only the weak pointer.
        scoped_refptr<SongLanguageModel> model = self.Lock();
        if (!model) return;
        model->runner_->PostTask("lyric::internal::SongLanguageModel::QuerySafeCallback",
                                 base::Bind(&SongLanguageModel::OnQueryResult, self, records));
      });
  store_->QueryAll(responser.get());
}

void SongLanguageModel::OnQueryResult(const std::vector<SongLanguageInfo>& records) {
  // Of two records for one song the first counts.
  for (const SongLanguageInfo& record : records) songs_.try_emplace(record.hash, record);
  loaded_ = true;
}

// The pointer leads into the map. Nothing is erased from it, so the pointer stays good as long as
// the model, but a later Update changes what it shows.
const SongLanguageInfo* SongLanguageModel::Find(const base::MD5Digest& hash) const {
  auto song = songs_.find(hash);
  return song == songs_.end() ? nullptr : &song->second;
}

void SongLanguageModel::Insert(const base::MD5Digest& hash, SongLanguage language) {
  const SongLanguageInfo info{hash, language, base::Time::Now()};
  if (songs_.try_emplace(hash, info).second && store_) store_->Insert(&info);
}

void SongLanguageModel::Update(const base::MD5Digest& hash, SongLanguage language) {
  auto song = songs_.find(hash);
  if (song == songs_.end()) return;
  const SongLanguageInfo info{hash, language, base::Time::Now()};
  song->second = info;
  // Both pointers lead to a local, which is gone when this method returns.
  if (store_) store_->Update(&info.hash, &info);
}

}  // namespace lyric::internal
