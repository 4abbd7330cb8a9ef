/*
 * Matches songs with lyric files on disk by way of the model's records, and carries out the host's
 * changes to them. A file directly in the lyric folder is kept by its bare name, so paths are
 * mapped before they are compared with records and resolved before the disk is touched. Host
 * requests hop to the first runner, where the model lives, and answer through a notify object.
 * Look-ups find nothing until the model has loaded; the first one also sets the upkeep going,
 * which polls for the model, may scan the folder on the second runner and then checks old records.
 */
#include "deferred/local/lyric_searcher_by_local.h"

#include <filesystem>

#include "deferred/lyric_file_impl.h"
#include "deferred/run_on.h"
#include "deferred/song_hash.h"
#include "deferred/text/lyric_file_name.h"
#include "deferred/text/lyric_parser.h"
#include "platform/base/files.h"

namespace lyric::internal {
namespace {

// The wait between two looks at whether the model has loaded.
constexpr base::TimeDelta kModelRetry = base::TimeDelta::FromMilliseconds(300);
// Between the lengths of a song and of the song that a lyric was made for.
constexpr base::TimeDelta kLargestDifference = base::TimeDelta::FromMilliseconds(1000);

// A duration of 0 or less counts as unknown and fits every record. Otherwise the limit holds both
// ways and is inclusive: with a total of 201000 ms and a real offset of 500, a song of 200000
// differs by 500 and fits, while one of 198000 differs by 2500 and doesn't.
bool FitsDuration(const LyricInfo& record, base::TimeDelta duration) {
  if (duration.InMilliseconds() <= 0) return true;
  base::TimeDelta difference = record.total - record.real_offset - duration;
  return difference <= kLargestDifference && -difference <= kLargestDifference;
}

// PathExists is true for a folder as well, hence the second test.
bool IsFile(const base::FilePath& path) {
  return base::PathExists(path) && !base::DirectoryExists(path);
}

// A folder that is missing or empty may be that of a drive which is unplugged.
bool HoldsAnything(const base::FilePath& folder) {
  // With an error code the iterator doesn't throw: a folder that can't be opened gives the end
  // iterator, just as an empty one does, and the answer is false.
  std::error_code error;
  return std::filesystem::directory_iterator(folder.AsUTF8(), error) !=
         std::filesystem::directory_iterator();
}

}  // namespace

// Members are initialised in the order of their declaration. There model_ comes after first_, so
// it must be given the member, as the parameter has been moved from by then.
LyricSearcherByLocal::LyricSearcherByLocal(scoped_refptr<base::SequencedTaskRunner> first,
                                           scoped_refptr<base::SequencedTaskRunner> second,
                                           scoped_refptr<ILyricPersistenceContext> store,
                                           base::WeakPtr<LyricConfigManager> config)
    : config_(std::move(config)),
      first_(std::move(first)),
      second_(std::move(second)),
      model_(zenmo::Make<LyricInfoModel>(std::move(store), first_, [this](const LyricInfo& record) {
        // Records may hold a bare name, which means nothing to the disk until it is joined to the
        // lyric folder.
        return IsFile(ResolveLyricPath(record.path));
      })) {
  model_->Load();
}

// The ways are tried in a fixed order and the first hit ends the search. With ways = 5, the digest
// is tried, then the name, and the id is passed over.
scoped_refptr<LyricFile> LyricSearcherByLocal::FindLocalLyric(const LyricAutoLoadInfo& song,
                                                              int ways) {
  if (shut_down_) return nullptr;
  // With nothing to look for, the call ends before it starts any upkeep.
  if (song.name.empty() && song.lyric_id == 0 && IsAbsent(song.song_hash) &&
      IsAbsent(song.path_digest)) {
    return nullptr;
  }
  // Comes before the test for a loaded model, so that a look-up which is too early still starts
  // the retries, though it finds nothing itself.
  InitLyricInfos();
  if (!model_->loaded()) return nullptr;

  std::optional<LyricInfo> found;
  // The result carries the song's own offset, unless the record was found by name: then the
  // record's offset replaces it.
  base::TimeDelta offset = song.offset;
  if (ways & kByPathDigest) found = model_->FindByPathDigest(song.path_digest);
  if (!found && (ways & kByIdAndOffset)) {
    found = model_->FindByIdAndOffset(song.lyric_id, song.offset);
  }
  if (!found && (ways & kByName)) {
    found = FindLyricByName(song);
    if (found) offset = found->offset;
  }
  if (!found) return nullptr;
  return zenmo::Make<LyricFileImpl>(ResolveLyricPath(found->path), found->lyric_id, offset,
                                    found->real_offset);
}

// The last word is the title and those before it are singers: from A, B, T come the title T and
// the singers A and B. With fewer than two words the title stays empty.
std::optional<LyricInfo> LyricSearcherByLocal::FindLyricByName(const LyricAutoLoadInfo& song) {
  std::vector<std::wstring> singers = SplitAndTrimWords(song.name);
  std::wstring title;
  if (singers.size() > 1) {
    title = std::move(singers.back());
    singers.pop_back();
  }
  // The first candidate of a fitting length wins. The length counts even for a record found by the
  // song's hash.
  for (const LyricInfo& record : model_->FindByTitleAndWords(title, singers, song.song_hash)) {
    if (FitsDuration(record, song.duration)) return record;
  }
  return {};
}

// A file that can't be parsed is refused before the model is asked, and `stored_path` is then left
// as it was.
bool LyricSearcherByLocal::AddLyricFile(const base::FilePath& path, base::FilePath* stored_path) {
  if (shut_down_ || !model_->loaded()) return false;
  std::optional<LyricInfo> info = ReadLyricInfoFromFile(path);
  return info && model_->Add(*info, stored_path);
}

// A file without a path is known by its id and offset only. Otherwise the path is mapped, as
// records are compared in their stored form.
bool LyricSearcherByLocal::TouchLyric(LyricFile* file) {
  if (shut_down_ || !model_->loaded()) return false;
  base::FilePath path = file->GetPath();
  if (path.empty()) return model_->TouchByIdAndOffset(file->GetLyricId(), file->GetOffset());
  return model_->TouchByPath(MapLyricPath(path));
}

// In doubt the answer is true: without a valid id, the settings or a loaded model. With a period
// of 2 days, a lyric used 3 days ago is due and one used an hour ago isn't.
bool LyricSearcherByLocal::ShouldRefreshOnline(int lyric_id, base::TimeDelta offset) const {
  scoped_refptr<LyricConfigManager> config = config_.Lock();
  if (lyric_id <= 0 || !config || !model_->loaded()) return true;
  std::optional<LyricInfo> record = model_->FindByIdAndOffset(lyric_id, offset);
  return !record || base::Time::Now() - record->last_used_time > config->GetPeriod1();
}

// The reference taken here keeps the notify object alive until the task has run.
void LyricSearcherByLocal::AsyncAddLyric(const base::FilePath& path, ILyricAddedNotify* notify) {
  RunOn(first_, "lyric::internal::LyricSearcherByLocal::AsyncAddLyric",
        base::Bind(&LyricSearcherByLocal::AddLyric, weak_factory_.GetWeakPtr(), path,
                   scoped_refptr<ILyricAddedNotify>(notify)));
}

void LyricSearcherByLocal::AddLyric(const base::FilePath& path,
                                    const scoped_refptr<ILyricAddedNotify>& notify) {
  base::FilePath stored_path;
  bool added = AddLyricFile(path, &stored_path);
  // The digest is that of the file which is kept. That can be another one with the same lyric, not
  // the one at `path`.
  if (notify) notify->OnLyricAdded(added, GetLyricFileDigest(ResolveLyricPath(stored_path)));
}

void LyricSearcherByLocal::AsyncDeleteLyric(const base::FilePath& path,
                                            ILyricDeletedNotify* notify) {
  RunOn(first_, "lyric::internal::LyricSearcherByLocal::AsyncDeleteLyric",
        base::Bind(&LyricSearcherByLocal::DeleteLyric, weak_factory_.GetWeakPtr(), path,
                   scoped_refptr<ILyricDeletedNotify>(notify)));
}

// Takes the path as it is stored, without mapping it. The notify object hears only of a deletion
// that took place.
void LyricSearcherByLocal::DeleteLyric(const base::FilePath& path,
                                       const scoped_refptr<ILyricDeletedNotify>& notify) {
  if (!model_->loaded() || !model_->DeleteByPath(path)) return;
  if (notify) notify->OnLyricDeleted(true, GetLyricFileDigest(ResolveLyricPath(path)), path);
}

void LyricSearcherByLocal::AsyncSearchLyrics(const std::wstring& text, bool any_word,
                                             ILocalLyricsFoundNotify* notify) {
  RunOn(first_, "lyric::internal::LyricSearcherByLocal::AsyncSearchLyrics",
        base::Bind(&LyricSearcherByLocal::SearchLyrics, weak_factory_.GetWeakPtr(), text, any_word,
                   scoped_refptr<ILocalLyricsFoundNotify>(notify)));
}

// A search without a match still reports an empty list, but before the model has loaded there is
// no report.
void LyricSearcherByLocal::SearchLyrics(const std::wstring& text, bool any_word,
                                        const scoped_refptr<ILocalLyricsFoundNotify>& notify) {
  if (!model_->loaded() || !notify) return;
  std::vector<scoped_refptr<LyricFile>> files;
  for (const LyricInfo& record : model_->FindByPathText(text, any_word)) {
    files.push_back(zenmo::Make<LyricFileImpl>(ResolveLyricPath(record.path), record.lyric_id,
                                               record.offset, record.real_offset));
  }
  notify->OnLyricsFound(files);
}

void LyricSearcherByLocal::AsyncUpdateLyricRealOffset(const base::FilePath& path,
                                                      const base::TimeDelta& real_offset) {
  RunOn(first_, "lyric::internal::LyricSearcherByLocal::AsyncUpdateLyricRealOffset",
        base::Bind(&LyricSearcherByLocal::UpdateLyricRealOffset, weak_factory_.GetWeakPtr(), path,
                   real_offset));
}

// The model changes a real offset by id and offset, so the path is first turned into its record.
// By way of the digest, a full path in the lyric folder and its bare name lead to the same one.
void LyricSearcherByLocal::UpdateLyricRealOffset(const base::FilePath& path,
                                                 base::TimeDelta real_offset) {
  if (shut_down_) return;
  std::optional<LyricInfo> record = model_->FindByPathDigest(GetLyricFileDigest(path));
  if (record) model_->UpdateRealOffset(record->lyric_id, record->offset, real_offset);
}

// In a lyric folder C:\Lyrics, the file C:\Lyrics\Song.krc is hashed as SONG.KRC, so neither ASCII
// case nor a move of the whole folder changes the digest. Digests are part of the stored records:
// another way to build them would leave those unfound.
base::MD5Digest LyricSearcherByLocal::GetLyricFileDigest(const base::FilePath& path) {
  std::string capitals = base::ToUpperASCII(MapLyricPath(path).AsUTF8());
  base::MD5Digest digest;
  base::MD5Sum(capitals.data(), capitals.size(), &digest);
  return digest;
}

// Only files directly in the folder are shortened: C:\Lyrics\a.krc becomes a.krc, but
// C:\Lyrics\New\a.krc stays whole.
base::FilePath LyricSearcherByLocal::MapLyricPath(const base::FilePath& path) {
  scoped_refptr<LyricConfigManager> config = config_.Lock();
  if (!config) return path;
  base::FilePath folder(config->GetLyricFolder());
  bool inside = base::FilePath::CompareEqualIgnoreCase(path.DirName().value(), folder.value());
  return inside ? path.BaseName() : path;
}

// The reverse of MapLyricPath. It uses the folder set at the time of the call, so bare names
// follow when the host sets another one.
base::FilePath LyricSearcherByLocal::ResolveLyricPath(const base::FilePath& stored_path) const {
  scoped_refptr<LyricConfigManager> config = config_.Lock();
  if (!config || stored_path.IsAbsolute()) return stored_path;
  return base::FilePath(config->GetLyricFolder()).Append(stored_path);
}

// Runs on either runner, for a single file or for the scan, so it must keep off the model and the
// flags of the first runner.
std::optional<LyricInfo> LyricSearcherByLocal::ReadLyricInfoFromFile(const base::FilePath& path) {
  LyricParser parser;
  if (!parser.LoadFile(path)) return {};
  LyricInfo info;
  info.path_digest = GetLyricFileDigest(path);
  info.lyric_id = ParseIdTag(parser.tags().id);
  info.path = MapLyricPath(path);
  info.total = base::TimeDelta::FromMilliseconds(parser.tags().total);
  info.offset = base::TimeDelta::FromMilliseconds(parser.tags().offset);
  return info;
}

// Goes past the loaded test once. Until then waiting_for_model_ allows a single pending retry,
// however many look-ups come in.
void LyricSearcherByLocal::InitLyricInfos() {
  if (initialised_ || shut_down_) return;
  if (!model_->loaded()) {
    if (waiting_for_model_) return;
    waiting_for_model_ = true;
    auto retry = [](LyricSearcherByLocal* self) {
      // Cleared first, or the call below would return at once and the retries would end.
      self->waiting_for_model_ = false;
      self->InitLyricInfos();
    };
    first_->PostDelayedTask("lyric::internal::LyricSearcherByLocal::InitLyricInfos",
                            base::Bind(retry, weak_factory_.GetWeakPtr()), kModelRetry);
    return;
  }
  initialised_ = true;
  if (model_->store_was_empty() && second_) {
    second_->PostTask(
        "lyric::internal::LyricSearcherByLocal::EnumLyricFolder",
        base::Bind(&LyricSearcherByLocal::EnumLyricFolder, weak_factory_.GetWeakPtr()));
  }
  first_->PostTask(
      "lyric::internal::LyricSearcherByLocal::CheckStaleLyricInfos",
      base::Bind(&LyricSearcherByLocal::CheckStaleLyricInfos, weak_factory_.GetWeakPtr()));
}

// Reading and parsing a whole folder is slow, so the results gather in a local list here and the
// model is left to the first runner.
void LyricSearcherByLocal::EnumLyricFolder() {
  scoped_refptr<LyricConfigManager> config = config_.Lock();
  if (!config) return;
  base::FilePath folder(config->GetLyricFolder());
  if (!base::DirectoryExists(folder)) return;
  std::vector<LyricInfo> found;
  // Stops at every file, so that a shutdown needn't wait for the next lyric.
  base::FileEnumerator files(folder, true, base::FileEnumerator::FILES);
  // Goes into subfolders too. An empty path marks the end.
  for (base::FilePath path = files.Next(); !path.empty(); path = files.Next()) {
    if (shut_down_) return;
    if (!base::EqualsIgnoreCase(path.Extension(), L".krc")) continue;
    if (std::optional<LyricInfo> info = ReadLyricInfoFromFile(path)) found.push_back(*info);
  }
  first_->PostTask("lyric::internal::LyricSearcherByLocal::ApplyScannedLyrics",
                   base::Bind(&LyricSearcherByLocal::ApplyScannedLyrics, weak_factory_.GetWeakPtr(),
                              std::move(found)));
}

// The scan knows nothing of what was added or changed while it ran: those
// records go first, as they are.
void LyricSearcherByLocal::ApplyScannedLyrics(const std::vector<LyricInfo>& found) {
  if (shut_down_) return;
  // The copy has to be taken before DeleteAll empties the model.
  std::vector<LyricInfo> known = model_->ListAll();
  model_->DeleteAll();
  for (const LyricInfo& record : known) model_->Insert(record);
  for (const LyricInfo& file : found) model_->Add(file);
}

// Walks a copy of the list, so deleting on the way doesn't disturb the loop. With a period of 60
// days, a record checked 10 days ago is skipped. A file that is there gets a new check time; a
// missing one loses its record only if its folder holds something else, and otherwise the record
// stays as it is.
void LyricSearcherByLocal::CheckStaleLyricInfos() {
  scoped_refptr<LyricConfigManager> config = config_.Lock();
  if (!config) return;
  const base::Time now = base::Time::Now();
  for (const LyricInfo& record : model_->ListAll()) {
    if (shut_down_) return;
    if (now - record.last_checked_time <= config->GetPeriod2()) continue;
    const base::FilePath path = ResolveLyricPath(record.path);
    if (IsFile(path)) {
      model_->MarkCheckedByPath(record.path);
    } else if (HoldsAnything(path.DirName())) {
      model_->DeleteByPath(record.path);
    }
  }
}

}  // namespace lyric::internal
