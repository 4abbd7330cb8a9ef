// Asks the song-language service in which language a song is sung.
#pragma once

#include <functional>
#include <string>

#include "deferred/include/host_contexts.h"
#include "deferred/lyric_config_manager.h"
#include "platform/base/task_runner.h"

namespace lyric::internal {

// Misspelt in the names of its tasks, which the host's runner sees, and so here.
class SongLanguageResquester : public base::RefCountedThreadSafe<SongLanguageResquester> {
 public:
  // kOtherLanguage when it isn't ok, and for a name that isn't known.
  using Done = std::function<void(bool ok, SongLanguage language)>;

  SongLanguageResquester(scoped_refptr<INetworkContext> network,
                         base::WeakPtr<LyricConfigManager> config,
                         scoped_refptr<base::SequencedTaskRunner> runner);

  // True: `done` is called on the runner, unless the requester goes first.
  // False: nothing was sent, and it isn't called.
  bool Request(const base::MD5Digest& song_hash, Done done);

 private:
  friend class base::RefCountedThreadSafe<SongLanguageResquester>;
  ~SongLanguageResquester() = default;

  void OnResponse(const Done& done, NetworkErrorType type, const std::string& body);

  const scoped_refptr<INetworkContext> network_;
  const base::WeakPtr<LyricConfigManager> config_;
  const scoped_refptr<base::SequencedTaskRunner> runner_;
  base::WeakPtrFactory<SongLanguageResquester> weak_factory_{this};
};

}  // namespace lyric::internal
