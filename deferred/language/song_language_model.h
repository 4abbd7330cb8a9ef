// The song languages that are known: the host's store in memory.
#pragma once

#include <map>
#include <vector>

#include "deferred/include/host_contexts.h"
#include "platform/base/task_runner.h"

namespace lyric::internal {

// Used on its runner only, once loaded() is true there.
class SongLanguageModel : public base::RefCountedThreadSafe<SongLanguageModel> {
 public:
  // Without a store the model is loaded at once, and nothing outlives it.
  SongLanguageModel(scoped_refptr<ISongLanguagePersistenceContext> store,
                    scoped_refptr<base::SequencedTaskRunner> runner);

  // Asks the store for its records. Once, on any thread.
  void Load();
  bool loaded() const { return loaded_; }

  // Null when the song isn't known.
  const SongLanguageInfo* Find(const base::MD5Digest& hash) const;
  // Both with the current time. Insert leaves a song that is known as it is,
  // Update does nothing for one that isn't.
  void Insert(const base::MD5Digest& hash, SongLanguage language);
  void Update(const base::MD5Digest& hash, SongLanguage language);

 private:
  friend class base::RefCountedThreadSafe<SongLanguageModel>;
  ~SongLanguageModel() = default;

  void OnQueryResult(const std::vector<SongLanguageInfo>& records);

  const scoped_refptr<ISongLanguagePersistenceContext> store_;
  const scoped_refptr<base::SequencedTaskRunner> runner_;
  std::map<base::MD5Digest, SongLanguageInfo> songs_;
  bool loaded_;
  base::WeakPtrFactory<SongLanguageModel> weak_factory_{this};
};

}  // namespace lyric::internal
