/*
 * Gives hosts access to one shared service. Copies of a storage hold the same service, which lives
 * until the last of them lets go. Until Init the accessors return null; after it they return
 * pointers that the service owns, so a host must keep a storage for as long as it uses them.
 */
#include "deferred/include/lyric_storage.h"

#include "deferred/lyric_service.h"

namespace lyric {

// These are defaulted here and not inline, since the aliases at the end need symbols that this
// file emits.
LyricStorage::LyricStorage() = default;
// Shares the service as it is now: a copy made before Init stays empty when the original gets its
// service later.
LyricStorage::LyricStorage(const LyricStorage& other) = default;
LyricStorage::~LyricStorage() = default;
LyricStorage& LyricStorage::operator=(const LyricStorage& other) = default;

void LyricStorage::Init(INetworkContext* network, ILyricPersistenceContext* lyric_store,
                        ISongLanguagePersistenceContext* song_language_store,
                        base::SequencedTaskRunner* first, base::SequencedTaskRunner* second,
                        base::SequencedTaskRunner* third) {
  // A second Init does nothing, whatever its arguments. That holds after ShutdownService too,
  // which leaves service_ set.
  if (service_) return;
  service_ = std::make_shared<internal::LyricService>(network, lyric_store, song_language_store,
                                                      first, second, third);
}

// Closes the service for all copies. The accessors still return the managers afterwards, but the
// lyric loader then answers -1 and the comment loader false.
void LyricStorage::ShutdownService() {
  // A task that ends now may let go of this storage.
  std::shared_ptr<internal::LyricService> service = service_;
  if (service) service->Shutdown();
}

ILyricConfigManager* LyricStorage::config() { return service_ ? service_->config.get() : nullptr; }
ILyricCommentLoader* LyricStorage::lyric_comment_loader() {
  return service_ ? service_->comment_loader.get() : nullptr;
}
ILyricLoader* LyricStorage::lyric_loader() {
  return service_ ? service_->lyric_loader.get() : nullptr;
}
ILyricObserverManager* LyricStorage::observer_manager() {
  return service_ ? service_->recorder.get() : nullptr;
}
ISongLanguageLoader* LyricStorage::song_language_loader() {
  return service_ ? service_->song_language_loader.get() : nullptr;
}
ILyricUploadManager* LyricStorage::uploader() { return service_ ? &service_->uploader : nullptr; }
ILyricVoteManager* LyricStorage::vote() { return service_ ? &service_->vote : nullptr; }

}  // namespace lyric

// The members are offered by number, too: aliases of the names that the compiler
// gives them.
#define ORDINAL(number, member) \
  asm(".globl ordinal_" #number "\n.set ordinal_" #number ", _ZN5lyric12LyricStorage" member)
// The text is the rest of the mangled name, so this one makes ordinal_1 stand for the default
// constructor. Renaming a member or changing its parameters changes its symbol, and the text here
// must follow.
ORDINAL(1, "C1Ev");
ORDINAL(2, "D1Ev");
ORDINAL(3, "aSERKS0_");
// S9_ repeats the type of the first runner parameter by its position among the types before it, so
// a new parameter in front can change it.
ORDINAL(4,
        "4InitEPNS_15INetworkContextEPNS_24ILyricPersistenceContextEPNS_31ISongLanguage"
        "PersistenceContextEPN4base19SequencedTaskRunnerES9_S9_");
ORDINAL(5, "15ShutdownServiceEv");
ORDINAL(6, "6configEv");
ORDINAL(7, "20lyric_comment_loaderEv");
ORDINAL(8, "12lyric_loaderEv");
ORDINAL(9, "16observer_managerEv");
ORDINAL(10, "20song_language_loaderEv");
ORDINAL(11, "8uploaderEv");
ORDINAL(12, "4voteEv");
