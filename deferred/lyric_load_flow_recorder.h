// Tells the host's observers what the loader does, and how long it takes.
#pragma once

#include <atomic>
#include <map>

#include "deferred/include/lyric_observer_manager.h"
#include "deferred/observer_list.h"
#include "deferred/online/lyric_searcher_by_http.h"
#include "platform/base/lock.h"
#include "platform/base/weak_ptr.h"

namespace lyric::internal {

// Any thread. Observers run under the lock: whoever removes one knows that it
// isn't running. They may come back here, since the lock admits its holder.
class LyricLoadFlowRecorder : public ILyricObserverManager,
                              public base::RefCountedThreadSafe<LyricLoadFlowRecorder> {
 public:
  void AddObserver(ILyricLoadObserver* observer) override;
  void RemoveObserver(ILyricLoadObserver* observer) override;
  void SetFlowObserver(ILyricLoadFlowObserver* observer) override;
  void AddObserver2(ILyricLoadStatObserver* observer) override;
  void RemoveObserver2(ILyricLoadStatObserver* observer) override;

  // A stage that ends without having begun took no time.
  void RecordLoadStart(int id);
  void RecordLoadEnd(int id, int code, bool answered_locally);
  void RecordSearchStart(int id, bool manual);
  void RecordSearchEnd(int id, bool manual, SearchDoneResult result,
                       const base::MD5Digest& song_hash);
  void RecordDownloadStart(int id);
  void RecordDownloadEnd(int id, bool manual, bool no_reply, bool ok);

  // Nobody is told anything any more.
  void Shutdown() { shut_down_ = true; }

  base::WeakPtr<LyricLoadFlowRecorder> GetWeakPtr() const { return weak_factory_.GetWeakPtr(); }

 private:
  friend class base::RefCountedThreadSafe<LyricLoadFlowRecorder>;
  ~LyricLoadFlowRecorder() override = default;

  enum Stage { kLoad, kSearch, kDownload };

  void Begin(int id, Stage stage);
  base::TimeDelta End(int id, Stage stage);
  template <class Operation, class... Arguments>
  void NotifyFlow(Operation operation, Arguments... arguments);

  base::Lock lock_;
  ObserverList<ILyricLoadObserver> observers_;
  ObserverList<ILyricLoadStatObserver> stat_observers_;
  scoped_refptr<ILyricLoadFlowObserver> flow_observer_;
  std::map<std::pair<int, Stage>, base::TimeTicks> begun_;
  std::atomic<bool> shut_down_ = false;
  base::WeakPtrFactory<LyricLoadFlowRecorder> weak_factory_{this};
};

}  // namespace lyric::internal
