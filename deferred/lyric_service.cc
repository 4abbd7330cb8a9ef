/*
 * Builds the managers of one service and closes them in a fixed order. The loaders get weak
 * pointers to the configuration and the recorder, so neither is kept alive by them.
 */
#include "deferred/lyric_service.h"

#include "common/unknown.h"

namespace lyric::internal {

// Members are built in the order of their declaration, so config and recorder must stay declared
// above the loaders that take pointers from them. In the initializers, first and third mean the
// parameters.
LyricService::LyricService(
    const scoped_refptr<INetworkContext>& network,
    const scoped_refptr<ILyricPersistenceContext>& lyric_store,
    const scoped_refptr<ISongLanguagePersistenceContext>& song_language_store,
    const scoped_refptr<base::SequencedTaskRunner>& first,
    const scoped_refptr<base::SequencedTaskRunner>& second,
    const scoped_refptr<base::SequencedTaskRunner>& third)
    : config(zenmo::Make<LyricConfigManager>()),
      recorder(zenmo::Make<LyricLoadFlowRecorder>()),
      lyric_loader(zenmo::Make<LyricLoader>(network, lyric_store, config->GetWeakPtr(),
                                            recorder->GetWeakPtr(), first, second)),
      song_language_loader(zenmo::Make<SongLanguageLoader>(config->GetWeakPtr(),
                                                           song_language_store, third, network)),
      comment_loader(zenmo::Make<LyricCommentLoader>(config->GetWeakPtr(), first, network)),
      first(first),
      third(third) {}

void LyricService::Shutdown() {
  // All are closed before a runner stops, since that first runs what is queued.
  song_language_loader->Shutdown();
  comment_loader->Shutdown();
  // Stops the second runner too, which is why the service keeps no reference to that one.
  lyric_loader->Shutdown();
  recorder->Shutdown();
  if (third) third->Stop();
  if (first) first->Stop();
}

}  // namespace lyric::internal
