// All managers of one storage, and the storages that share it.
#pragma once

#include "deferred/language/song_language_loader.h"
#include "deferred/lyric_config_manager.h"
#include "deferred/lyric_load_flow_recorder.h"
#include "deferred/lyric_loader.h"
#include "deferred/lyric_upload_manager.h"
#include "deferred/lyric_vote_manager.h"
#include "deferred/online/lyric_comment_loader.h"

namespace lyric::internal {

// Tasks and replies refer to the managers weakly: the service can go at any
// time, and what runs then ends first.
struct LyricService {
  LyricService(const scoped_refptr<INetworkContext>& network,
               const scoped_refptr<ILyricPersistenceContext>& lyric_store,
               const scoped_refptr<ISongLanguagePersistenceContext>& song_language_store,
               const scoped_refptr<base::SequencedTaskRunner>& first,
               const scoped_refptr<base::SequencedTaskRunner>& second,
               const scoped_refptr<base::SequencedTaskRunner>& third);

  // Stops the three runners.
  void Shutdown();

  LyricVoteManager vote;
  const scoped_refptr<LyricConfigManager> config;
  const scoped_refptr<LyricLoadFlowRecorder> recorder;
  LyricUploadManager uploader;
  const scoped_refptr<LyricLoader> lyric_loader;
  const scoped_refptr<SongLanguageLoader> song_language_loader;
  const scoped_refptr<LyricCommentLoader> comment_loader;
  const scoped_refptr<base::SequencedTaskRunner> first;
  const scoped_refptr<base::SequencedTaskRunner> third;
};

}  // namespace lyric::internal
