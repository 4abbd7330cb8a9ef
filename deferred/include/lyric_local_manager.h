// The index of the lyric files on the user's disk.
#pragma once

#include <string>
#include <vector>

#include "deferred/include/lyric_file.h"
#include "platform/base/md5.h"
#include "platform/base/ref_counted.h"

namespace lyric {

// The notifies are called on the first runner.
struct ILyricAddedNotify : IUnknown {
  // The digest means something only when the file was added or known before.
  virtual void OnLyricAdded(bool added, const base::MD5Digest& path_digest) = 0;

 protected:
  ~ILyricAddedNotify() = default;
};

struct ILyricDeletedNotify : IUnknown {
  virtual void OnLyricDeleted(bool deleted, const base::MD5Digest& path_digest,
                              const base::FilePath& path) = 0;

 protected:
  ~ILyricDeletedNotify() = default;
};

struct ILocalLyricsFoundNotify : IUnknown {
  virtual void OnLyricsFound(const std::vector<scoped_refptr<LyricFile>>& files) = 0;

 protected:
  ~ILocalLyricsFoundNotify() = default;
};

// From any thread. Notifies may be null; once the first runner has ended, none
// is called.
class ILyricLocalManager {
 public:
  // Reads a KRC or LRC file and enters it. Always answered.
  virtual void AsyncAddLyric(const base::FilePath& path, ILyricAddedNotify* notify) = 0;
  // Takes the path in its stored form (MapLyricPath) out of the index; the file
  // stays. Answered only when there was one.
  virtual void AsyncDeleteLyric(const base::FilePath& path, ILyricDeletedNotify* notify) = 0;
  // The files whose stored path contains the text, or with `any_word` one of
  // its parts between "-". Not answered before the store has told its records.
  virtual void AsyncSearchLyrics(const std::wstring& text, bool any_word,
                                 ILocalLyricsFoundNotify* notify) = 0;
  // Keeps the offset that the user chose.
  virtual void AsyncUpdateLyricRealOffset(const base::FilePath& path,
                                          const base::TimeDelta& real_offset) = 0;
  // The MD5 of the stored form in capitals (a to z only): the name of a lyric
  // file between host and library.
  virtual base::MD5Digest GetLyricFileDigest(const base::FilePath& path) = 0;
  // The stored form: the bare name of a file that lies in the lyric folder, else
  // the full path.
  virtual base::FilePath MapLyricPath(const base::FilePath& path) = 0;
  virtual ~ILyricLocalManager() = default;
};

}  // namespace lyric
