/*
 * Gives each host call a request id, or -1, and delivers the result later through the notify
 * object. An automatic request passes as one Song from step to step, and a step either ends it in
 * FinishRequest or starts the next one. The callbacks hold the loader weakly and the notify object
 * strongly, so a pending request doesn't keep the loader alive. Each step that a task or reply
 * enters tests shut_down_ first, so after Shutdown a request ends without a word to the host.
 * Stages are reported to the recorder along the way.
 */
#include "deferred/lyric_loader.h"

#include "deferred/lyric_file_impl.h"
#include "deferred/text/lyric_file_name.h"

namespace lyric::internal {
namespace {

// Hosts get an empty file where there is none.
scoped_refptr<LyricFile> OrEmpty(const scoped_refptr<LyricFile>& file) {
  return file ? file : scoped_refptr<LyricFile>(zenmo::Make<LyricFileImpl>());
}

}  // namespace

// A null first runner is accepted: AutoLoadLyric, SearchLyric and DownLyric then answer -1, while
// MakeLyricFileName still works.
LyricLoader::LyricLoader(const scoped_refptr<INetworkContext>& network,
                         const scoped_refptr<ILyricPersistenceContext>& store,
                         const base::WeakPtr<LyricConfigManager>& config,
                         const base::WeakPtr<LyricLoadFlowRecorder>& recorder,
                         const scoped_refptr<base::SequencedTaskRunner>& first,
                         const scoped_refptr<base::SequencedTaskRunner>& second)
    : config_(config),
      recorder_(recorder),
      first_(first),
      second_(second),
      searcher_(zenmo::Make<LyricSearcherByHTTP>(network, config, first)),
      downloader_(zenmo::Make<LyricDownloaderByHTTP>(network, config, first)),
      local_(zenmo::Make<LyricSearcherByLocal>(first, second, store, config)) {}

LyricLoader::~LyricLoader() {
  // A scan may still run, and holds the index.
  local_->Shutdown();
}

// The flag goes up before the parts are closed, so a step that starts meanwhile on the first
// runner ends at its own check. The second runner stops last, when the index has been told to shut
// down.
void LyricLoader::Shutdown() {
  shut_down_ = true;
  local_->Shutdown();
  searcher_->Shutdown();
  downloader_->Shutdown();
  if (second_) second_->Stop();
}

// The id comes from a counter that SearchLyric and DownLyric share, so it is unique among all
// three kinds of request. The first is 1, and a request that can't be posted uses up its number
// and returns -1. The Song in the task holds a reference to the notify object.
int LyricLoader::AutoLoadLyric(const LyricAutoLoadInfo& info, bool local_only,
                               LyricAutoLoadCompletedNotify* notify) {
  if (shut_down_ || !first_) return -1;
  const int id = ++last_id_;
  bool posted = first_->PostTask("lyric::internal::LyricLoader::AutoLoadLyric",
                                 base::Bind(&LyricLoader::RunAutoLoad, weak_factory_.GetWeakPtr(),
                                            Song{id, info, notify}, local_only));
  return posted ? id : -1;
}

void LyricLoader::RunAutoLoad(const Song& song, bool local_only) {
  if (shut_down_) return;
  Record(&LyricLoadFlowRecorder::RecordLoadStart, song.request_id);
  // An online request first tries the path digest alone, because a looser match must not keep it
  // from asking the service. With local_only there is no later step, so all ways are tried at
  // once.
  scoped_refptr<LyricFile> file = local_->FindLocalLyric(
      song.info, local_only ? LyricSearcherByLocal::kAllWays : LyricSearcherByLocal::kByPathDigest);
  // When a refresh is due, the lookup by id and offset is skipped even if it would find a file.
  // That file can still come back through FailRequest if the service gives nothing.
  if (!file && !local_only && !local_->ShouldRefreshOnline(song.info.lyric_id, song.info.offset)) {
    file = local_->FindLocalLyric(song.info, LyricSearcherByLocal::kByIdAndOffset);
  }
  // A local_only request ends here with or without a file. Without one the host gets kNoLyric and
  // an empty file, still marked as answered locally.
  if (file || local_only) {
    FinishRequest(song, file, kNoLyric, true);
  } else {
    SearchOnline(song);
  }
}

void LyricLoader::SearchOnline(const Song& song) {
  Record(&LyricLoadFlowRecorder::RecordSearchStart, song.request_id, false);
  bool sent = searcher_->RequestSearch(
      song.request_id, false, song.info.name, song.info.duration, song.info.song_hash,
      base::Bind(&LyricLoader::OnAutoSearchDone, weak_factory_.GetWeakPtr(), song));
  if (sent) return;
  // The search stage has begun in the record, so it is ended here as kNoReply before the request
  // falls back to the disk.
  Record(&LyricLoadFlowRecorder::RecordSearchEnd, song.request_id, false,
         SearchDoneResult::kNoReply, song.info.song_hash);
  FailRequest(song, kNoLyric);
}

void LyricLoader::OnAutoSearchDone(const Song& song, SearchDoneResult result,
                                   const Candidates& candidates) {
  if (shut_down_) return;
  Record(&LyricLoadFlowRecorder::RecordSearchEnd, song.request_id, false, result,
         song.info.song_hash);
  // Candidates count before the result code, and just the first is tried: if its download fails,
  // the request goes to the disk and not to the second. Without candidates the result picks the
  // code. With nothing on disk either, kNotFound and kBadRequest reach the host as kLyricRejected,
  // and kNoReply as kNoLyric.
  if (!candidates.empty()) {
    TakeCandidate(song, candidates[0]);
  } else if (result == SearchDoneResult::kNotFound || result == SearchDoneResult::kBadRequest) {
    FailRequest(song, kLyricRejected);
  } else {
    FailRequest(song, kNoLyric);
  }
}

void LyricLoader::TakeCandidate(const Song& song, const LyricSearchContent& candidate) {
  // An id of 0 ends the request at once with kNoLyric. It doesn't go through FailRequest, so the
  // disk isn't searched again.
  if (candidate.id == 0) {
    FinishRequest(song, nullptr, kNoLyric, false);
    return;
  }
  // A copy of the song's data in which the candidate's id and adjust replace the last lyric's, so
  // that the lookup asks for the candidate.
  LyricAutoLoadInfo offered = song.info;
  offered.lyric_id = candidate.id;
  offered.offset = candidate.adjust;
  scoped_refptr<LyricFile> file =
      local_->FindLocalLyric(offered, LyricSearcherByLocal::kByIdAndOffset);
  if (file) {
    local_->TouchLyric(file.get());
    // This counts as answered locally although the service was asked, since nothing had to be
    // downloaded.
    FinishRequest(song, file, kNoLyric, true);
  } else if (!StartDownload(song, candidate)) {
    FailRequest(song, kDownloadFailed);
  }
}

// False means that no download is under way, because the configuration is gone or the request
// wasn't sent, and the caller must finish the request. True leaves that to OnAutoLoadDownloaded.
bool LyricLoader::StartDownload(const Song& song, const LyricSearchContent& candidate) {
  scoped_refptr<LyricConfigManager> config = config_.Lock();
  if (!config) return false;
  // Invalid characters go before the name is shortened, so they take up none of its length. The
  // candidate's id and adjust go into the name, not those of the song's last lyric.
  std::wstring name =
      internal::MakeLyricFileName(ShortenSongName(RemoveInvalidFileNameChars(song.info.name)),
                                  song.info.song_hash, candidate.id, candidate.adjust);
  // Comes after the configuration check, so a request that fails there leaves no download stage in
  // the record. From here on, a failure to send must report the end as well.
  Record(&LyricLoadFlowRecorder::RecordDownloadStart, song.request_id);
  bool sent = downloader_->RequestDownload(
      song.request_id, Lyric{candidate.id, candidate.accesskey, candidate.adjust},
      base::FilePath(config->GetLyricFolder()).Append(name),
      base::Bind(&LyricLoader::OnAutoLoadDownloaded, weak_factory_.GetWeakPtr(), song));
  if (!sent) {
    Record(&LyricLoadFlowRecorder::RecordDownloadEnd, song.request_id, false, false, false);
  }
  return sent;
}

// Returns null just for null. If the index doesn't take the file, or doesn't find it again by id
// and offset, the downloaded object itself is the result.
scoped_refptr<LyricFile> LyricLoader::EnterFile(const scoped_refptr<LyricFile>& file) {
  if (!file || !local_->AddLyricFile(file->GetPath())) return file;
  local_->TouchLyric(file.get());
  LyricAutoLoadInfo lyric;
  lyric.lyric_id = file->GetLyricId();
  lyric.offset = file->GetOffset();
  scoped_refptr<LyricFile> known =
      local_->FindLocalLyric(lyric, LyricSearcherByLocal::kByIdAndOffset);
  return known ? known : file;
}

void LyricLoader::OnAutoLoadDownloaded(const Song& song, bool no_reply,
                                       const scoped_refptr<LyricFile>& file) {
  if (shut_down_) return;
  const scoped_refptr<LyricFile> known = EnterFile(file);
  Record(&LyricLoadFlowRecorder::RecordDownloadEnd, song.request_id, false, no_reply,
         file != nullptr);
  if (file) {
    // The code given here never reaches the host: a file that isn't null stays so in EnterFile,
    // and FinishRequest then reports kLyricFound.
    FinishRequest(song, known, kDownloadFailed, false);
  } else {
    FailRequest(song, kDownloadFailed);
  }
}

// The code holds only if the disk has nothing. If a download fails but an older file fits the
// song, the host gets kLyricFound with that file and not kDownloadFailed, and answered_locally is
// still false.
void LyricLoader::FailRequest(const Song& song, AutoLoadCode code) {
  FinishRequest(song, local_->FindLocalLyric(song.info, LyricSearcherByLocal::kAllWays), code,
                false);
}

void LyricLoader::FinishRequest(const Song& song, const scoped_refptr<LyricFile>& file,
                                AutoLoadCode code_without, bool answered_locally) {
  // An observer may have shut the service down on the way.
  if (shut_down_) return;
  const int code = file ? kLyricFound : code_without;
  if (song.notify) {
    // OrEmpty's result is a temporary that lives until this call returns, so a host that keeps the
    // file needs a reference of its own.
    song.notify->OnAutoLoadCompleted(song.request_id, code, OrEmpty(file).get(), answered_locally);
  }
  // Reported after the host's callback, so observers hear of the end of a load when the host
  // already has its lyric.
  Record(&LyricLoadFlowRecorder::RecordLoadEnd, song.request_id, code, answered_locally);
}

int LyricLoader::SearchLyric(const std::wstring& keyword, const base::TimeDelta& duration,
                             const base::MD5Digest& song_hash, LyricSearchCompletedNotify* notify) {
  if (shut_down_ || !first_) return -1;
  // The host may let the storage go inside an observer, or in its network.
  scoped_refptr<LyricLoader> held(this);
  const int id = ++last_id_;
  Record(&LyricLoadFlowRecorder::RecordSearchStart, id, true);
  bool sent = searcher_->RequestSearch(
      id, true, keyword, duration, song_hash,
      base::Bind(&LyricLoader::OnSearchLyricDone, weak_factory_.GetWeakPtr(), id, song_hash,
                 scoped_refptr<LyricSearchCompletedNotify>(notify)));
  // With -1 the host has its answer in the return value, and nothing is sent to the notify object
  // here.
  return sent ? id : -1;
}

void LyricLoader::OnSearchLyricDone(int id, const base::MD5Digest& song_hash,
                                    const scoped_refptr<LyricSearchCompletedNotify>& notify,
                                    SearchDoneResult result, const Candidates& candidates) {
  if (shut_down_) return;
  Record(&LyricLoadFlowRecorder::RecordSearchEnd, id, true, result, song_hash);
  // The flag is true for kNotFound alone. Other failures, such as kNoReply, arrive as false, so an
  // empty list with false doesn't mean that the service knows no lyric.
  if (notify) notify->OnSearchCompleted(id, result == SearchDoneResult::kNotFound, candidates);
}

int LyricLoader::DownLyric(int lyric_id, const std::string& accesskey,
                           const base::TimeDelta& offset, const std::wstring& target_path,
                           LyricDownCompletedNotify* notify) {
  if (shut_down_ || !first_) return -1;
  const int id = ++last_id_;
  bool posted =
      first_->PostTask("lyric::internal::LyricLoader::DownLyric",
                       base::Bind(&LyricLoader::RunDownLyric, weak_factory_.GetWeakPtr(), id,
                                  Lyric{lyric_id, accesskey, offset}, base::FilePath(target_path),
                                  scoped_refptr<LyricDownCompletedNotify>(notify)));
  return posted ? id : -1;
}

void LyricLoader::RunDownLyric(int id, const Lyric& lyric, const base::FilePath& target,
                               const scoped_refptr<LyricDownCompletedNotify>& notify) {
  if (shut_down_) return;
  LyricAutoLoadInfo wanted;
  wanted.lyric_id = lyric.id;
  wanted.offset = lyric.adjust;
  // A lyric that is on disk already is handed over from where it lies: nothing is written to the
  // target path, and no download stage is recorded.
  if (scoped_refptr<LyricFile> file =
          local_->FindLocalLyric(wanted, LyricSearcherByLocal::kByIdAndOffset)) {
    if (notify) notify->OnDownCompleted(id, true, file.get());
    return;
  }
  Record(&LyricLoadFlowRecorder::RecordDownloadStart, id);
  bool sent = downloader_->RequestDownload(
      id, lyric, target,
      base::Bind(&LyricLoader::OnDownLyricDone, weak_factory_.GetWeakPtr(), id, notify));
  // A request that wasn't sent takes the same way as a failed reply, so the recorded stage is
  // ended and the host gets false with an empty file.
  if (!sent) OnDownLyricDone(id, notify, false, nullptr);
}

void LyricLoader::OnDownLyricDone(int id, const scoped_refptr<LyricDownCompletedNotify>& notify,
                                  bool no_reply, const scoped_refptr<LyricFile>& file) {
  if (shut_down_) return;
  const scoped_refptr<LyricFile> known = EnterFile(file);
  Record(&LyricLoadFlowRecorder::RecordDownloadEnd, id, true, no_reply, file != nullptr);
  // Success is judged by the download, but the host gets the object that the index knows, which
  // may be a different one.
  if (notify) notify->OnDownCompleted(id, file != nullptr, OrEmpty(known).get());
}

std::wstring LyricLoader::MakeLyricFileName(const std::wstring& name,
                                            const base::MD5Digest& song_hash, int lyric_id,
                                            const base::TimeDelta& offset) {
  // The qualifier is needed: the plain name would find this member, which would call itself
  // without end.
  return internal::MakeLyricFileName(name, song_hash, lyric_id, offset);
}

// Holds the recorder for the length of the call, and drops the report if it is gone. The
// definition can stand below its uses because all of them are in this file.
template <class Report, class... Arguments>
void LyricLoader::Record(Report report, const Arguments&... arguments) {
  scoped_refptr<LyricLoadFlowRecorder> recorder = recorder_.Lock();
  if (recorder) (recorder.get()->*report)(arguments...);
}

}  // namespace lyric::internal
