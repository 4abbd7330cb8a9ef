// The records of all known lyric files: the host's store in memory, with the
// keys that look-ups need. Every change goes to the store first.
//
// No look-up finds a record whose file is missing. It stays, as the drive may only
// be unplugged, until another file with its lyric is added.
//
// Used on its runner only, once loaded() is true there. Results are copies.
#pragma once

#include <boost/multi_index/member.hpp>
#include <boost/multi_index/ordered_index.hpp>
#include <boost/multi_index/sequenced_index.hpp>
#include <boost/multi_index_container.hpp>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "deferred/include/host_contexts.h"
#include "platform/base/strings.h"
#include "platform/base/task_runner.h"
#include "platform/base/weak_ptr.h"

namespace lyric::internal {

class LyricInfoModel : public base::RefCountedThreadSafe<LyricInfoModel> {
 public:
  using HasFile = std::function<bool(const LyricInfo&)>;

  // Without a store the model is loaded at once, and nothing can be added.
  LyricInfoModel(scoped_refptr<ILyricPersistenceContext> store,
                 scoped_refptr<base::SequencedTaskRunner> runner, HasFile has_file);

  // Asks the store for its records. Once, on any thread.
  void Load();
  bool loaded() const { return loaded_; }
  // The store had no record when it was asked.
  bool store_was_empty() const { return store_was_empty_; }

  // Enters a file of which id, path, path digest, total and offset are known.
  // True also when it is there already, or another file with the same lyric:
  // `stored_path` tells which. A new file takes the place of one that had its path, in
  // any case, and of a missing one with its lyric, whose real offset it keeps. False when
  // the store refuses.
  bool Add(const LyricInfo& file, base::FilePath* stored_path = nullptr);
  // Puts a record back as it is.
  bool Insert(const LyricInfo& record);

  std::optional<LyricInfo> FindByPathDigest(const base::MD5Digest& path_digest) const;
  // Never finds the id 0.
  std::optional<LyricInfo> FindByIdAndOffset(int lyric_id, base::TimeDelta offset) const;
  // The file of that very song; when there is none, those of the title (in any
  // case) whose singers are all among `singers`.
  std::vector<LyricInfo> FindByTitleAndWords(const std::wstring& title,
                                             const std::vector<std::wstring>& singers,
                                             const base::MD5Digest& song_hash) const;
  // Those whose stored path contains the text, or one of its words.
  std::vector<LyricInfo> FindByPathText(const std::wstring& text, bool any_word) const;
  // In the order of adding, with those whose files are missing.
  std::vector<LyricInfo> ListAll() const;

  // False when there is no such record, or the store refuses the change. The
  // case of a path doesn't count; an id of 0 or less isn't changed.
  bool TouchByPath(const base::FilePath& path);
  bool TouchByIdAndOffset(int lyric_id, base::TimeDelta offset);
  bool MarkCheckedByPath(const base::FilePath& path);
  bool UpdateRealOffset(int lyric_id, base::TimeDelta offset, base::TimeDelta real_offset);
  bool DeleteByPath(const base::FilePath& path);
  void DeleteAll();

 private:
  friend class base::RefCountedThreadSafe<LyricInfoModel>;

  struct LessIgnoringCase {
    bool operator()(const std::wstring& a, const std::wstring& b) const {
      return base::CompareIgnoreCase(a, b) < 0;
    }
    bool operator()(const base::FilePath& a, const base::FilePath& b) const {
      return (*this)(a.value(), b.value());
    }
  };
  struct PathDigest {};
  struct Title {};
  struct SongHash {};
  struct Path {};
  struct LyricId {};
  struct Added {};
  template <class Tag, class T, T LyricInfo::*key, class Less = std::less<T>>
  using SortedBy =
      boost::multi_index::ordered_non_unique<boost::multi_index::tag<Tag>,
                                             boost::multi_index::member<LyricInfo, T, key>, Less>;
  // Records with the same key stand in the order of adding.
  using Records = boost::multi_index_container<
      LyricInfo,
      boost::multi_index::indexed_by<
          boost::multi_index::ordered_unique<
              boost::multi_index::tag<PathDigest>,
              boost::multi_index::member<LyricInfo, base::MD5Digest, &LyricInfo::path_digest>>,
          SortedBy<Title, std::wstring, &LyricInfo::title, LessIgnoringCase>,
          SortedBy<SongHash, base::MD5Digest, &LyricInfo::song_hash>,
          SortedBy<Path, base::FilePath, &LyricInfo::path, LessIgnoringCase>,
          SortedBy<LyricId, int32_t, &LyricInfo::lyric_id>,
          boost::multi_index::sequenced<boost::multi_index::tag<Added>>>>;

  ~LyricInfoModel() = default;

  void LyricInfoQuerySafeCallback(const std::vector<std::shared_ptr<LyricInfo>>& records);
  void OnQueryResult(const std::vector<std::shared_ptr<LyricInfo>>& records);

  // The first record, or null.
  const LyricInfo* Find(const base::MD5Digest& path_digest) const;
  const LyricInfo* Find(const base::FilePath& path) const;
  // The first whose file is there; when there is none, the first.
  const LyricInfo* Find(int lyric_id, base::TimeDelta offset) const;
  bool Delete(const LyricInfo* record);
  template <class Change>
  bool Update(const LyricInfo* record, Change change);

  const scoped_refptr<ILyricPersistenceContext> store_;
  const scoped_refptr<base::SequencedTaskRunner> runner_;
  const HasFile has_file_;
  Records records_;
  bool loaded_;
  bool store_was_empty_ = false;
  base::WeakPtrFactory<LyricInfoModel> weak_factory_{this};
};

}  // namespace lyric::internal
