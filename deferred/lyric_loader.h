// Gets the lyric of a song, from disk or from the lyric service.
//
// An automatic request takes the first of these that gives a lyric:
//
//   the file that the song had last
//   its last lyric by id and offset, while it was used lately
//   the service's first candidate: from disk, or downloaded
//   anything on disk that fits the song
//
// All of it runs on the first runner, but for SearchLyric, which sends on the
// caller's thread.
#pragma once

#include <atomic>
#include <vector>

#include "deferred/include/lyric_loader.h"
#include "deferred/local/lyric_searcher_by_local.h"
#include "deferred/lyric_load_flow_recorder.h"
#include "deferred/online/lyric_downloader_by_http.h"
#include "deferred/online/lyric_searcher_by_http.h"

namespace lyric::internal {

class LyricLoader : public ILyricLoader, public base::RefCountedThreadSafe<LyricLoader> {
 public:
  LyricLoader(const scoped_refptr<INetworkContext>& network,
              const scoped_refptr<ILyricPersistenceContext>& store,
              const base::WeakPtr<LyricConfigManager>& config,
              const base::WeakPtr<LyricLoadFlowRecorder>& recorder,
              const scoped_refptr<base::SequencedTaskRunner>& first,
              const scoped_refptr<base::SequencedTaskRunner>& second);

  // Stops the second runner, too.
  void Shutdown();

  int AutoLoadLyric(const LyricAutoLoadInfo& info, bool local_only,
                    LyricAutoLoadCompletedNotify* notify) override;
  int SearchLyric(const std::wstring& keyword, const base::TimeDelta& duration,
                  const base::MD5Digest& song_hash, LyricSearchCompletedNotify* notify) override;
  int DownLyric(int lyric_id, const std::string& accesskey, const base::TimeDelta& offset,
                const std::wstring& target_path, LyricDownCompletedNotify* notify) override;
  std::wstring MakeLyricFileName(const std::wstring& name, const base::MD5Digest& song_hash,
                                 int lyric_id, const base::TimeDelta& offset) override;
  ILyricLocalManager* GetLocalManager() override { return local_.get(); }

 private:
  friend class base::RefCountedThreadSafe<LyricLoader>;
  ~LyricLoader() override;

  using Candidates = std::vector<LyricSearchContent>;
  using Lyric = LyricDownloaderByHTTP::Lyric;

  // An automatic request, handed on from step to step.
  struct Song {
    int request_id;
    LyricAutoLoadInfo info;
    scoped_refptr<LyricAutoLoadCompletedNotify> notify;
  };
  void RunAutoLoad(const Song& song, bool local_only);
  void SearchOnline(const Song& song);
  void OnAutoSearchDone(const Song& song, SearchDoneResult result, const Candidates& candidates);
  void TakeCandidate(const Song& song, const LyricSearchContent& candidate);
  bool StartDownload(const Song& song, const LyricSearchContent& candidate);
  // Puts a downloaded file, or null, into the index, which may know what the user made of the
  // lyric before: that is in the result.
  scoped_refptr<LyricFile> EnterFile(const scoped_refptr<LyricFile>& file);
  void OnAutoLoadDownloaded(const Song& song, bool no_reply, const scoped_refptr<LyricFile>& file);
  // Looks once more for anything on disk.
  void FailRequest(const Song& song, AutoLoadCode code);
  // `code_without` tells why there is no file.
  void FinishRequest(const Song& song, const scoped_refptr<LyricFile>& file,
                     AutoLoadCode code_without, bool answered_locally);

  void OnSearchLyricDone(int id, const base::MD5Digest& song_hash,
                         const scoped_refptr<LyricSearchCompletedNotify>& notify,
                         SearchDoneResult result, const Candidates& candidates);

  void RunDownLyric(int id, const Lyric& lyric, const base::FilePath& target,
                    const scoped_refptr<LyricDownCompletedNotify>& notify);
  void OnDownLyricDone(int id, const scoped_refptr<LyricDownCompletedNotify>& notify, bool no_reply,
                       const scoped_refptr<LyricFile>& file);

  template <class Report, class... Arguments>
  void Record(Report report, const Arguments&... arguments);

  const base::WeakPtr<LyricConfigManager> config_;
  const base::WeakPtr<LyricLoadFlowRecorder> recorder_;
  const scoped_refptr<base::SequencedTaskRunner> first_;
  const scoped_refptr<base::SequencedTaskRunner> second_;
  const scoped_refptr<LyricSearcherByHTTP> searcher_;
  const scoped_refptr<LyricDownloaderByHTTP> downloader_;
  const scoped_refptr<LyricSearcherByLocal> local_;
  std::atomic<bool> shut_down_ = false;
  std::atomic<int> last_id_ = 0;
  base::WeakPtrFactory<LyricLoader> weak_factory_{this};
};

}  // namespace lyric::internal
