// Lyrics for songs: found on disk, or searched for and downloaded.
#pragma once

#include <string>
#include <vector>

#include "deferred/include/lyric_file.h"
#include "platform/base/md5.h"

namespace lyric {

class ILyricLocalManager;

// What the host knows of a song. A hash or digest that is all zeros, or the
// MD5 of nothing, is none.
struct LyricAutoLoadInfo {
  std::wstring name;  // "Singer - Title"
  // A lyric on disk that has the name or the hash fits only when its "total" tag less its real
  // offset is within a second of this, and so never without the tag; 0 takes any.
  base::TimeDelta duration;
  base::MD5Digest song_hash = {};
  // The lyric that the song had last: its id (0 for none), the offset that it
  // came with, and the digest of its path.
  int lyric_id = 0;
  base::TimeDelta offset;
  base::MD5Digest path_digest = {};
};

// One lyric that the service offers.
struct LyricSearchContent {
  int32_t id = 0;
  int32_t uid = 0;
  std::string accesskey;
  std::wstring singer;
  std::wstring song;
  std::wstring reserved;
  base::TimeDelta duration;
  int32_t score = 0;
  base::TimeDelta adjust;  // the offset that the lyric comes with
};

enum AutoLoadCode {
  kLyricFound = 0,
  kNoLyric = 1,        // no answer, nothing offered, or nothing on disk
  kLyricRejected = 2,  // the service answered 404 or 400
  kDownloadFailed = 3,
};

// The three notifies are called once, on the first runner, with a file that is
// valid for the call unless the host takes a reference.
struct LyricAutoLoadCompletedNotify : IUnknown {
  // `answered_locally`: the index answered a `local_only` request, or has the lyric that the
  // song had last or that the service offers. It is false after a download, and after every
  // failure, also when another lyric on disk makes up for that.
  virtual void OnAutoLoadCompleted(int request_id, int code, LyricFile* file,
                                   bool answered_locally) = 0;

 protected:
  ~LyricAutoLoadCompletedNotify() = default;
};

struct LyricSearchCompletedNotify : IUnknown {
  // The best candidate comes first. `not_found`: the service answered 404.
  virtual void OnSearchCompleted(int request_id, bool not_found,
                                 const std::vector<LyricSearchContent>& candidates) = 0;

 protected:
  ~LyricSearchCompletedNotify() = default;
};

struct LyricDownCompletedNotify : IUnknown {
  virtual void OnDownCompleted(int request_id, bool ok, LyricFile* file) = 0;

 protected:
  ~LyricDownCompletedNotify() = default;
};

// From any thread. The requests give an id above 0, or -1 when they are refused:
// then, and after a shutdown, the notify isn't called. It may be null.
class ILyricLoader {
 public:
  // Looks on disk and, unless `local_only`, asks the service for what is
  // missing or old. The first candidate is downloaded into the lyric folder.
  virtual int AutoLoadLyric(const LyricAutoLoadInfo& info, bool local_only,
                            LyricAutoLoadCompletedNotify* notify) = 0;
  // Asks the service only.
  virtual int SearchLyric(const std::wstring& keyword, const base::TimeDelta& duration,
                          const base::MD5Digest& song_hash, LyricSearchCompletedNotify* notify) = 0;
  // Fetches one candidate: its id, accesskey and adjust. A lyric that is on
  // disk already is answered with the file that it has.
  virtual int DownLyric(int lyric_id, const std::string& accesskey, const base::TimeDelta& offset,
                        const std::wstring& target_path, LyricDownCompletedNotify* notify) = 0;
  // "name-songhash-id-offset.krc", from which the index reads the song again.
  virtual std::wstring MakeLyricFileName(const std::wstring& name, const base::MD5Digest& song_hash,
                                         int lyric_id, const base::TimeDelta& offset) = 0;
  // The index of the lyrics on disk.
  virtual ILyricLocalManager* GetLocalManager() = 0;
  virtual ~ILyricLoader() = default;
};

}  // namespace lyric
