/*
 * Times the load, search and download of each request and tells three kinds of observers. A start
 * call notes the time under the id and stage, and the matching end call takes it out and reports
 * the difference. One lock guards the times and the observers and is held while observers run, so
 * a slow one holds up other threads that record. After shutdown the Record calls do nothing.
 */
#include "deferred/lyric_load_flow_recorder.h"

namespace lyric::internal {

void LyricLoadFlowRecorder::AddObserver(ILyricLoadObserver* observer) {
  base::AutoLock hold(lock_);
  observers_.Add(observer);
}

void LyricLoadFlowRecorder::RemoveObserver(ILyricLoadObserver* observer) {
  base::AutoLock hold(lock_);
  observers_.Remove(observer);
}

// There is one flow observer at a time: a new one replaces the last, and null ends the reports.
void LyricLoadFlowRecorder::SetFlowObserver(ILyricLoadFlowObserver* observer) {
  base::AutoLock hold(lock_);
  flow_observer_ = observer;
}

void LyricLoadFlowRecorder::AddObserver2(ILyricLoadStatObserver* observer) {
  base::AutoLock hold(lock_);
  stat_observers_.Add(observer);
}

void LyricLoadFlowRecorder::RemoveObserver2(ILyricLoadStatObserver* observer) {
  base::AutoLock hold(lock_);
  stat_observers_.Remove(observer);
}

// The clock starts before the observers are told, so the time they take counts as part of the
// stage.
void LyricLoadFlowRecorder::RecordLoadStart(int id) {
  if (shut_down_) return;
  base::AutoLock hold(lock_);
  Begin(id, kLoad);
  observers_.Notify(&ILyricLoadObserver::OnLoadBegin, id);
}

// Success is told only for kLyricFound; the elapsed time and the statistics go out for every code.
void LyricLoadFlowRecorder::RecordLoadEnd(int id, int code, bool answered_locally) {
  if (shut_down_) return;
  base::AutoLock hold(lock_);
  base::TimeDelta elapsed = End(id, kLoad);
  if (code == kLyricFound) observers_.Notify(&ILyricLoadObserver::OnLoadSucceeded, id);
  observers_.Notify(&ILyricLoadObserver::OnLoadElapsed, id, elapsed.InMilliseconds());
  stat_observers_.Notify(&ILyricLoadStatObserver::OnLoadStat, id, answered_locally, code, elapsed);
}

void LyricLoadFlowRecorder::RecordSearchStart(int id, bool manual) {
  if (shut_down_) return;
  base::AutoLock hold(lock_);
  Begin(id, kSearch);
  observers_.Notify(&ILyricLoadObserver::OnSearchBegin, manual);
  if (!manual) NotifyFlow(&ILyricLoadFlowObserver::OnAutoSearchBegin, id);
}

// Only automatic searches reach the flow observer and the failed or rejected calls. An automatic
// kUnreadable gives OnAutoSearchFailed, then a flow end with false, then OnSearchEnd with the
// value of kNoReply.
void LyricLoadFlowRecorder::RecordSearchEnd(int id, bool manual, SearchDoneResult result,
                                            const base::MD5Digest& song_hash) {
  if (shut_down_) return;
  base::AutoLock hold(lock_);
  base::TimeDelta elapsed = End(id, kSearch);
  if (!manual) {
    if (result == SearchDoneResult::kNoReply || result == SearchDoneResult::kUnreadable) {
      observers_.Notify(&ILyricLoadObserver::OnAutoSearchFailed, id);
    } else if (result != SearchDoneResult::kFound) {
      observers_.Notify(&ILyricLoadObserver::OnAutoSearchRejected, id);
    }
    NotifyFlow(&ILyricLoadFlowObserver::OnAutoSearchEnd, id, result == SearchDoneResult::kFound);
  }
  // To the other observers an answer that can't be read is none.
  int told = static_cast<int>(result == SearchDoneResult::kUnreadable ? SearchDoneResult::kNoReply
                                                                      : result);
  observers_.Notify(&ILyricLoadObserver::OnSearchEnd, manual, told, song_hash);
  observers_.Notify(&ILyricLoadObserver::OnSearchElapsed, elapsed.InMilliseconds());
  stat_observers_.Notify(&ILyricLoadStatObserver::OnSearchStat, id, manual, told, elapsed);
}

void LyricLoadFlowRecorder::RecordDownloadStart(int id) {
  if (shut_down_) return;
  base::AutoLock hold(lock_);
  Begin(id, kDownload);
  observers_.Notify(&ILyricLoadObserver::OnDownloadBegin);
  NotifyFlow(&ILyricLoadFlowObserver::OnDownloadProgress, id, 0.0f);
}

void LyricLoadFlowRecorder::RecordDownloadEnd(int id, bool manual, bool no_reply, bool ok) {
  if (shut_down_) return;
  base::AutoLock hold(lock_);
  // Goes out after a failure too: 100 means that the download is over, not that it worked.
  NotifyFlow(&ILyricLoadFlowObserver::OnDownloadProgress, id, 100.0f);
  base::TimeDelta elapsed = End(id, kDownload);
  // A missing reply is told by its own two calls and not as a failed download as well.
  if (no_reply) {
    observers_.Notify(&ILyricLoadObserver::OnDownloadUnanswered, id);
    observers_.Notify(&ILyricLoadObserver::OnDownloadNoReply);
  } else if (!ok) {
    observers_.Notify(&ILyricLoadObserver::OnDownloadFailed, id);
  }
  observers_.Notify(&ILyricLoadObserver::OnDownloadEnd, ok);
  observers_.Notify(&ILyricLoadObserver::OnDownloadElapsed, elapsed.InMilliseconds());
  stat_observers_.Notify(&ILyricLoadStatObserver::OnDownloadStat, id, ok, manual, elapsed);
}

// A second start of the same stage keeps the first time: begun at 0 s and again at 2 s, a stage
// that ends at 5 s took 5 s.
void LyricLoadFlowRecorder::Begin(int id, Stage stage) {
  begun_.try_emplace({id, stage}, base::TimeTicks::Now());
}

// Extracting removes the entry, so the id can be timed afresh. An end without a start gives zero.
base::TimeDelta LyricLoadFlowRecorder::End(int id, Stage stage) {
  auto begun = begun_.extract({id, stage});
  return begun ? base::TimeTicks::Now() - begun.mapped() : base::TimeDelta();
}

// The observer may set another one while it runs.
template <class Operation, class... Arguments>
void LyricLoadFlowRecorder::NotifyFlow(Operation operation, Arguments... arguments) {
  // This reference keeps the observer alive until its call returns, even when flow_observer_ is
  // replaced meanwhile.
  scoped_refptr<ILyricLoadFlowObserver> observer = flow_observer_;
  if (observer) (observer.get()->*operation)(arguments...);
}

}  // namespace lyric::internal
