// What goes on while lyrics are loaded, for statistics and progress.
#pragma once

#include "platform/base/md5.h"
#include "platform/base/time.h"
#include "platform/win32/unknown.h"

namespace lyric {

// "manual" is a SearchLyric or DownLyric, everything else belongs to an
// AutoLoadLyric. A search result is 0 without a usable answer, 1 found, 2 for
// the service's 404 and 3 for its 400.
class ILyricLoadObserver {
 public:
  virtual void OnSearchElapsed(int milliseconds) = 0;
  virtual void OnDownloadElapsed(int milliseconds) = 0;
  virtual void OnSearchBegin(bool manual) = 0;
  virtual void OnSearchEnd(bool manual, int result, const base::MD5Digest& song_hash) = 0;
  virtual void OnDownloadBegin() = 0;
  virtual void OnDownloadEnd(bool ok) = 0;
  virtual void OnDownloadNoReply() = 0;
  virtual void OnLoadElapsed(int request_id, int milliseconds) = 0;
  virtual void OnLoadSucceeded(int request_id) = 0;
  virtual void OnLoadBegin(int request_id) = 0;
  virtual void OnAutoSearchFailed(int request_id) = 0;
  virtual void OnAutoSearchRejected(int request_id) = 0;
  virtual void OnDownloadUnanswered(int request_id) = 0;
  virtual void OnDownloadFailed(int request_id) = 0;

 protected:
  ~ILyricLoadObserver() = default;
};

class ILyricLoadStatObserver {
 public:
  virtual void OnSearchStat(int request_id, bool manual, int result,
                            const base::TimeDelta& elapsed) = 0;
  virtual void OnDownloadStat(int request_id, bool ok, bool manual,
                              const base::TimeDelta& elapsed) = 0;
  // `code` is an AutoLoadCode.
  virtual void OnLoadStat(int request_id, bool answered_locally, int code,
                          const base::TimeDelta& elapsed) = 0;

 protected:
  ~ILyricLoadStatObserver() = default;
};

struct ILyricLoadFlowObserver : IUnknown {
  virtual void OnAutoSearchBegin(int request_id) = 0;
  virtual void OnAutoSearchEnd(int request_id, bool found) = 0;
  // 0 at the begin and 100 at the end, whatever came of it.
  virtual void OnDownloadProgress(int request_id, float percent) = 0;

 protected:
  ~ILyricLoadFlowObserver() = default;
};

// From any thread, and from inside an observer. An observer runs on the first
// runner, or in the call of SearchLyric. Only one runs at a time: it should
// return soon and never wait for another thread that may come here.
class ILyricObserverManager {
 public:
  // Once each, however often it is added. The host keeps the observer alive
  // until RemoveObserver has returned: from then on it isn't called.
  virtual void AddObserver(ILyricLoadObserver* observer) = 0;
  virtual void RemoveObserver(ILyricLoadObserver* observer) = 0;
  // One at a time, with a reference; null for none.
  virtual void SetFlowObserver(ILyricLoadFlowObserver* observer) = 0;
  virtual void AddObserver2(ILyricLoadStatObserver* observer) = 0;
  virtual void RemoveObserver2(ILyricLoadStatObserver* observer) = 0;
  virtual ~ILyricObserverManager() = default;
};

}  // namespace lyric
