/*
 * Keeps the records of lyric files in one container with several indexes, in step with the host's
 * store. Load queries the store, and OnQueryResult fills the container on the runner. Add decides
 * whether a file is new, known or takes the place of a record whose file is gone; it works through
 * Insert, Update and Delete, which tell the store as well. The private Find methods return
 * pointers into the container, the public ones copies of records whose file has_file_ confirms.
 */
#include "deferred/local/lyric_info_model.h"

#include <algorithm>

#include "deferred/query_responser.h"
#include "deferred/run_on.h"
#include "deferred/song_hash.h"
#include "deferred/text/lyric_file_name.h"

namespace lyric::internal {

// Without a store there is nothing to wait for, so the model counts as loaded from the start.
LyricInfoModel::LyricInfoModel(scoped_refptr<ILyricPersistenceContext> store,
                               scoped_refptr<base::SequencedTaskRunner> runner, HasFile has_file)
    : store_(std::move(store)),
      runner_(std::move(runner)),
      has_file_(std::move(has_file)),
      loaded_(!store_) {}

void LyricInfoModel::Load() {
  if (!store_ || !runner_) return;
  store_->Prepare();
  auto responser = zenmo::Make<LyricInfoPersistenceQueryResponserHelper>(
      base::Bind(&LyricInfoModel::LyricInfoQuerySafeCallback, weak_factory_.GetWeakPtr()));
  store_->QueryAll(responser.get());
}

void LyricInfoModel::LyricInfoQuerySafeCallback(
    const std::vector<std::shared_ptr<LyricInfo>>& records) {
  // The task is bound weakly too: the model may go between the store's answer and its turn on the
  // runner.
  RunOn(runner_, "lyric::internal::LyricInfoModel::LyricInfoQuerySafeCallback",
        base::Bind(&LyricInfoModel::OnQueryResult, weak_factory_.GetWeakPtr(), records));
}

void LyricInfoModel::OnQueryResult(const std::vector<std::shared_ptr<LyricInfo>>& records) {
  // Taken from what the store sent, before null entries are dropped.
  store_was_empty_ = records.empty();
  records_.clear();
  for (const std::shared_ptr<LyricInfo>& record : records) {
    if (record) records_.insert(*record);
  }
  loaded_ = true;
}

// Say lyric 7 with offset 0 is recorded at path A with a real offset of 300 ms, and A's file is
// gone. Adding it at path B finds no record for B, but finds A's by id and offset; B is inserted
// with the 300 ms and A's record deleted. Were A's file still there, A would be returned as the
// stored path and B not recorded.
bool LyricInfoModel::Add(const LyricInfo& file, base::FilePath* stored_path) {
  base::FilePath ignored;
  base::FilePath& path = stored_path ? *stored_path : ignored;
  path = file.path;
  const LyricInfo* same_path = Find(file.path_digest);
  // Without an id, only its path tells that a lyric is the same.
  const bool is_known = same_path && same_path->lyric_id == file.lyric_id &&
                        same_path->offset == file.offset &&
                        (file.lyric_id != 0 || same_path->path == file.path);
  const LyricInfo* same_lyric = is_known ? same_path : Find(file.lyric_id, file.offset);
  if (same_lyric && has_file_(*same_lyric)) {
    path = same_lyric->path;
    if (!is_known) Delete(same_path);  // of the lyric that it was before
    return true;
  }
  LyricInfo record = file;
  record.real_offset = same_lyric ? same_lyric->real_offset : file.offset;
  // Copied as a digest, not kept as a pointer: the store may call back and change the records, so
  // the old one is looked up anew below.
  const base::MD5Digest replaced = same_lyric ? same_lyric->path_digest : file.path_digest;
  record.last_used_time = record.last_checked_time = base::Time::Now();
  ReadFileName(&record);
  // A record at this path is overwritten whole, even if it belonged to another lyric; its digest
  // stays the same, as Update requires.
  if (same_path ? Update(same_path, [&record](LyricInfo& old) { old = record; }) : Insert(record)) {
    if (replaced != file.path_digest) Delete(Find(replaced));
    return true;
  }
  // No path is handed out for a file that couldn't be recorded.
  path = base::FilePath();
  return false;
}

bool LyricInfoModel::Insert(const LyricInfo& record) {
  // The store comes first: if it refuses, memory stays unchanged. As this fails without a store,
  // and loading needs one too, a record in memory implies a store; Update and Delete rely on that.
  return store_ && store_->Insert(&record.path_digest, &record) && records_.insert(record).second;
}

std::optional<LyricInfo> LyricInfoModel::FindByPathDigest(
    const base::MD5Digest& path_digest) const {
  const LyricInfo* record = Find(path_digest);
  return record && has_file_(*record) ? std::optional(*record) : std::nullopt;
}

std::optional<LyricInfo> LyricInfoModel::FindByIdAndOffset(int lyric_id,
                                                           base::TimeDelta offset) const {
  const LyricInfo* record = Find(lyric_id, offset);
  return record && has_file_(*record) ? std::optional(*record) : std::nullopt;
}

std::vector<LyricInfo> LyricInfoModel::FindByTitleAndWords(const std::wstring& title,
                                                           const std::vector<std::wstring>& singers,
                                                           const base::MD5Digest& song_hash) const {
  // The first record with this hash whose file exists is the whole result, and title and singers
  // aren't compared. If there is none, the search goes on by title.
  if (!IsAbsent(song_hash)) {
    auto [first, last] = records_.get<SongHash>().equal_range(song_hash);
    auto song = std::find_if(first, last, has_file_);
    if (song != last) return {*song};
  }
  std::vector<LyricInfo> result;
  auto [first, last] = records_.get<Title>().equal_range(title);
  std::copy_if(first, last, std::back_inserter(result), [&](const LyricInfo& record) {
    // The record's singers must all be among those asked for: asking for A and B finds a record of
    // A, but not one of A and C. A record without singers fits any request. has_file_ comes last
    // and is called only for records that fit.
    return std::ranges::all_of(record.singers,
                               [&singers](const std::wstring& singer) {
                                 return std::ranges::find(singers, singer) != singers.end();
                               }) &&
           has_file_(record);
  });
  return result;
}

std::vector<LyricInfo> LyricInfoModel::FindByPathText(const std::wstring& text,
                                                      bool any_word) const {
  const std::wstring capitals = base::ToUpperASCII(text);
  // For "foo bar", any_word finds paths with FOO or with BAR; otherwise "FOO BAR" must occur as it
  // stands. An empty text without any_word is found in each path. Only ASCII letters lose their
  // case.
  const std::vector<std::wstring> words =
      any_word ? SplitAndTrimWords(capitals) : std::vector{capitals};
  std::vector<LyricInfo> result;
  for (const LyricInfo& record : records_.get<PathDigest>()) {
    const std::wstring path = base::ToUpperASCII(record.path.value());
    if (std::ranges::any_of(
            words, [&path](const std::wstring& word) { return path.find(word) != path.npos; }) &&
        has_file_(record)) {
      result.push_back(record);
    }
  }
  return result;
}

std::vector<LyricInfo> LyricInfoModel::ListAll() const {
  // Unlike the searches, this doesn't ask has_file_, so records whose file is gone are listed too.
  return {records_.get<Added>().begin(), records_.get<Added>().end()};
}

bool LyricInfoModel::TouchByPath(const base::FilePath& path) {
  return Update(Find(path), [](LyricInfo& record) { record.last_used_time = base::Time::Now(); });
}

bool LyricInfoModel::TouchByIdAndOffset(int lyric_id, base::TimeDelta offset) {
  // Find turns away only the id 0; negative ids are stopped here.
  return lyric_id > 0 && Update(Find(lyric_id, offset), [](LyricInfo& record) {
           record.last_used_time = base::Time::Now();
         });
}

bool LyricInfoModel::MarkCheckedByPath(const base::FilePath& path) {
  return Update(Find(path),
                [](LyricInfo& record) { record.last_checked_time = base::Time::Now(); });
}

bool LyricInfoModel::UpdateRealOffset(int lyric_id, base::TimeDelta offset,
                                      base::TimeDelta real_offset) {
  return lyric_id > 0 && Update(Find(lyric_id, offset), [real_offset](LyricInfo& record) {
           record.real_offset = real_offset;
         });
}

bool LyricInfoModel::DeleteByPath(const base::FilePath& path) { return Delete(Find(path)); }

bool LyricInfoModel::Delete(const LyricInfo* record) {
  if (!record) return false;
  // One that the store keeps counts as used now.
  records_.modify(records_.iterator_to(*record),
                  [](LyricInfo& kept) { kept.last_used_time = base::Time::Now(); });
  // As with a change, the key is part of a whole record.
  const LyricInfo deleted = *record;
  // If the store refuses, the record stays in memory with its new time. Otherwise it is erased by
  // digest, since `record` may no longer be valid after the call.
  if (!store_->Delete(&deleted.path_digest)) return false;
  records_.get<PathDigest>().erase(deleted.path_digest);
  return true;
}

void LyricInfoModel::DeleteAll() {
  records_.clear();
  store_->DeleteAll();
}

const LyricInfo* LyricInfoModel::Find(const base::MD5Digest& path_digest) const {
  auto found = records_.get<PathDigest>().find(path_digest);
  return found == records_.get<PathDigest>().end() ? nullptr : &*found;
}

const LyricInfo* LyricInfoModel::Find(const base::FilePath& path) const {
  auto found = records_.get<Path>().find(path);
  return found == records_.get<Path>().end() ? nullptr : &*found;
}

// Several records can share an id and an offset. One whose file exists is preferred; failing that,
// the first without a file is returned, from which Add takes the real offset and learns which
// record to replace. The id 0 stands for no id and finds nothing.
const LyricInfo* LyricInfoModel::Find(int lyric_id, base::TimeDelta offset) const {
  if (lyric_id == 0) return nullptr;
  const LyricInfo* missing = nullptr;
  for (auto [record, last] = records_.get<LyricId>().equal_range(lyric_id); record != last;
       ++record) {
    if (record->offset != offset) continue;
    if (has_file_(*record)) return &*record;
    if (!missing) missing = &*record;
  }
  return missing;
}

// The path digest is never changed here.
template <class Change>
bool LyricInfoModel::Update(const LyricInfo* record, Change change) {
  // Lets callers pass the result of Find on without a check of their own.
  if (!record) return false;
  auto place = records_.iterator_to(*record);
  // Elements can't be written directly, because their fields are keys; modify puts the record in
  // its new place in the indexes.
  records_.modify(place, change);
  // The store gets a copy: it may call back and change the records.
  const LyricInfo changed = *place;
  // False also when the store refuses, though memory keeps the change.
  return store_->Update(&changed.path_digest, &changed);
}

}  // namespace lyric::internal
