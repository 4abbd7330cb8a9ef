// The lyric files on the user's disk: which of them fits a song, and what the
// host may do with their index.
//
// The records live in a LyricInfoModel, on the first runner. The first look-up
// starts what keeps them true: a scan of the lyric folder, on the second runner,
// when the store had no record, and a look at files not checked for long.
#pragma once

#include <atomic>
#include <optional>

#include "deferred/include/lyric_loader.h"
#include "deferred/include/lyric_local_manager.h"
#include "deferred/local/lyric_info_model.h"
#include "deferred/lyric_config_manager.h"

namespace lyric::internal {

class LyricSearcherByLocal : public ILyricLocalManager,
                             public base::RefCountedThreadSafe<LyricSearcherByLocal> {
 public:
  // What of a song FindLocalLyric looks for, in this order.
  enum Ways { kByPathDigest = 1, kByIdAndOffset = 2, kByName = 4, kAllWays = 7 };

  LyricSearcherByLocal(scoped_refptr<base::SequencedTaskRunner> first,
                       scoped_refptr<base::SequencedTaskRunner> second,
                       scoped_refptr<ILyricPersistenceContext> store,
                       base::WeakPtr<LyricConfigManager> config);

  // Any thread. Look-ups and changes fail from here on, and a scan ends.
  void Shutdown() { shut_down_ = true; }

  // On the first runner, all four. Null when nothing fits or the file is gone.
  scoped_refptr<LyricFile> FindLocalLyric(const LyricAutoLoadInfo& song, int ways);
  // True when the file is in the index now, or its lyric under another name:
  // `stored_path` gets the form in which it is kept.
  bool AddLyricFile(const base::FilePath& path, base::FilePath* stored_path = nullptr);
  // Marks it as used now.
  bool TouchLyric(LyricFile* file);
  // Whether a lyric is unknown, or was used last so long ago that the service
  // may have a better one.
  bool ShouldRefreshOnline(int lyric_id, base::TimeDelta offset) const;

  void AsyncAddLyric(const base::FilePath& path, ILyricAddedNotify* notify) override;
  void AsyncDeleteLyric(const base::FilePath& path, ILyricDeletedNotify* notify) override;
  void AsyncSearchLyrics(const std::wstring& text, bool any_word,
                         ILocalLyricsFoundNotify* notify) override;
  void AsyncUpdateLyricRealOffset(const base::FilePath& path,
                                  const base::TimeDelta& real_offset) override;
  base::MD5Digest GetLyricFileDigest(const base::FilePath& path) override;
  base::FilePath MapLyricPath(const base::FilePath& path) override;

 private:
  friend class base::RefCountedThreadSafe<LyricSearcherByLocal>;
  ~LyricSearcherByLocal() override = default;

  void AddLyric(const base::FilePath& path, const scoped_refptr<ILyricAddedNotify>& notify);
  void DeleteLyric(const base::FilePath& path, const scoped_refptr<ILyricDeletedNotify>& notify);
  void SearchLyrics(const std::wstring& text, bool any_word,
                    const scoped_refptr<ILocalLyricsFoundNotify>& notify);
  void UpdateLyricRealOffset(const base::FilePath& path, base::TimeDelta real_offset);

  std::optional<LyricInfo> FindLyricByName(const LyricAutoLoadInfo& song);
  base::FilePath ResolveLyricPath(const base::FilePath& stored_path) const;
  std::optional<LyricInfo> ReadLyricInfoFromFile(const base::FilePath& path);

  void InitLyricInfos();
  void EnumLyricFolder();
  void ApplyScannedLyrics(const std::vector<LyricInfo>& found);
  void CheckStaleLyricInfos();

  const base::WeakPtr<LyricConfigManager> config_;
  const scoped_refptr<base::SequencedTaskRunner> first_;
  const scoped_refptr<base::SequencedTaskRunner> second_;
  const scoped_refptr<LyricInfoModel> model_;
  std::atomic<bool> shut_down_ = false;
  bool initialised_ = false;
  bool waiting_for_model_ = false;
  base::WeakPtrFactory<LyricSearcherByLocal> weak_factory_{this};
};

}  // namespace lyric::internal
