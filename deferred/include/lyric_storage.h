// The lyrics library as a host sees it: lyrics for songs, from the user's disk
// or from the lyric service, and beside them comment counts and song languages.
//
//   auto first = base::NewThreadTaskRunner("lyrics");  // and so second and third
//   lyric::LyricStorage lyrics;
//   lyrics.Init(network, lyric_store, language_store, first.get(), ...);
//   lyrics.config()->SetLyricFolder(folder);
//   lyrics.config()->SetSearchUrl(...);  lyrics.config()->SetDownloadUrl(...);
//   lyrics.lyric_loader()->AutoLoadLyric(song, false, notify);
//   ...
//   lyrics.ShutdownService();
//
// The library has no threads, sockets or database of its own: it works on the
// three runners, and sends and stores through the three contexts.
#pragma once

#include <memory>

#include "deferred/include/host_contexts.h"
#include "platform/base/task_runner.h"

namespace lyric {

class ILyricCommentLoader;
class ILyricConfigManager;
class ILyricLoader;
class ILyricObserverManager;
class ILyricUploadManager;
class ILyricVoteManager;
class ISongLanguageLoader;

namespace internal {
struct LyricService;
}

// A copy shares the service of its original; the last one to go ends it. Init,
// ShutdownService and the destructor belong to one thread at a time. All three
// may be called inside a notify.
class __attribute__((visibility("default"))) LyricStorage {
 public:
  LyricStorage();
  LyricStorage(const LyricStorage& other);
  ~LyricStorage();
  LyricStorage& operator=(const LyricStorage& other);

  // Once; a second call is ignored. The library takes references on all that
  // it gets. The first runner carries lyrics and comments, the second reads
  // the lyric folder, the third carries song languages.
  //
  // What is null is missed by those who need it: without a store no lyric on
  // disk is found and every play downloads anew, without a network everything
  // is refused that has to ask, and without its runner a manager refuses all
  // requests.
  void Init(INetworkContext* network, ILyricPersistenceContext* lyric_store,
            ISongLanguagePersistenceContext* song_language_store, base::SequencedTaskRunner* first,
            base::SequencedTaskRunner* second, base::SequencedTaskRunner* third);

  // Stops the runners, second, third, first, and with them everything that is
  // under way. From here on requests are refused.
  void ShutdownService();

  // From any thread once Init has returned; null before. They live as long as
  // the service and aren't released by the host.
  ILyricConfigManager* config();
  ILyricCommentLoader* lyric_comment_loader();
  ILyricLoader* lyric_loader();
  ILyricObserverManager* observer_manager();
  ISongLanguageLoader* song_language_loader();
  ILyricUploadManager* uploader();
  ILyricVoteManager* vote();

 private:
  std::shared_ptr<internal::LyricService> service_;
};

}  // namespace lyric
