#include "playcore/sources/archive/archive.h"

#include <algorithm>

#include "platform/base/encodings.h"
#include "platform/base/strings.h"
#include "playcore/sources/archive/cue_sheet.h"
#include "playcore/sources/archive/streams/entry_probe.h"

namespace playcore {
namespace {

// A sheet that packs into 100 bytes can have a text of 1 MB and give tracks of 8 MB. Once an
// archive's sheets have so many bytes of both, some 100,000 usual tracks, its further sheets
// have none.
constexpr size_t kMostCueBytes = 48 << 20;

// Each entry of a solid archive is reached by unpacking those before it. Behind so many bytes, a
// dozen CDs, sheets have no tracks and songs no lengths.
constexpr int64_t kMostSolidBytes = int64_t{8} << 30;

size_t BytesOf(const std::vector<ArchiveTrack>& tracks) {
  size_t bytes = 0;
  for (const ArchiveTrack& track : tracks) {
    bytes += sizeof(track) + (track.title.size() + track.performer.size()) * sizeof(wchar_t);
  }
  return bytes;
}

bool HasExtension(const base::FilePath& name, std::initializer_list<std::wstring_view> extensions) {
  return std::ranges::count(extensions, base::ToLowerASCII(name.Extension())) > 0;
}

bool IsCueFileName(const base::FilePath& name) { return HasExtension(name, {L".cue"}); }

std::wstring EntryName(const fex_t& extractor) {
  return extractor.wide_name().empty() ? base::SysNativeMBToWide(extractor.name())
                                       : extractor.wide_name();
}

bool HasOpenEnd(const ArchiveTrack& track) { return track.end < track.start; }

// With an unknown length of the audio the end stays open.
void FixOpenTrackEnd(int64_t audio_duration, std::vector<ArchiveTrack>* tracks) {
  const auto track = std::ranges::find_if(*tracks, HasOpenEnd);
  if (track == tracks->end() || audio_duration <= 0 || audio_duration == INT64_MAX) return;
  track->end = audio_duration / 10'000;
  track->duration = CueDuration(track->start, track->end);
}

}  // namespace

void Archive::ListTracks(std::vector<ArchiveTrack>* tracks) {
  if (!tracks || !Open()) return;
  const std::set<base::FilePath> sheets = FindSheets();
  if (!Open()) return;
  Contents contents = Walk(INT32_MAX, sheets);
  std::erase_if(contents.items, [](const Item& item) { return item.names_several_files; });

  std::set<base::FilePath> sheets_with_tracks;
  for (Item& item : contents.items) {
    if (!item.is_sheet) continue;
    FixOpenTrackEnd(contents.durations[item.base_name], &item.tracks);
    sheets_with_tracks.insert(item.base_name);
  }
  for (Item& item : contents.items) {
    const bool is_audio_of_sheet = !item.is_sheet && sheets_with_tracks.contains(item.base_name);
    if (!is_audio_of_sheet) std::ranges::move(item.tracks, std::back_inserter(*tracks));
  }
}

scoped_refptr<ArchiveStream> Archive::SeekTrack(int32_t index) {
  if (index < 0 || !Open()) return nullptr;
  Contents contents = Walk(index);
  if (contents.items.empty() || contents.items.back().tracks.back().index < index) return nullptr;

  const Item& item = contents.items.back();
  int64_t position = item.position;
  if (item.is_sheet) {
    const std::vector<int64_t>& candidates = contents.playable[item.base_name];
    if (candidates.empty()) return nullptr;
    position = candidates.size() == 1 ? candidates[0] : FindAudio(candidates);
  }
  return extractor_->SeekEntry(position + 1) ? nullptr : OpenEntryStream();
}

bool Archive::IsSkippedEntry(const base::FilePath& name) const {
  return HasExtension(name, {L".txt", L".nfo", L".info", L".diz"});
}

bool Archive::IsNestedArchive(const base::FilePath& name) const {
  return HasExtension(name, {L".rar", L".zip"});
}

scoped_refptr<ArchiveStream> Archive::OpenEntryStream() { return ArchiveStream::Open(extractor_); }

bool Archive::Open() {
  if (extractor_) {
    extractor_->Rewind();
  } else {
    extractor_ = OpenExtractor();
  }
  return extractor_ != nullptr;
}

std::set<base::FilePath> Archive::FindSheets() {
  std::set<base::FilePath> base_names;
  for (; !extractor_->done() && !extractor_->Stat(); extractor_->Next()) {
    const base::FilePath name(EntryName(*extractor_));
    if (IsCueFileName(name)) base_names.insert(name.RemoveExtension());
  }
  return base_names;
}

// The items end with the one that holds `last_index`; none is without tracks. The playable
// entries are those of the whole archive. All is read in the archive's order, since each way back
// in a solid archive begins at its start.
Archive::Contents Archive::Walk(int32_t last_index,
                                const std::set<base::FilePath>& sheets_to_measure) {
  Contents contents;
  int32_t index = 0;
  size_t cue_bytes = 0;
  for (; !extractor_->done() && !extractor_->Stat(); extractor_->Next()) {
    const std::wstring title = EntryName(*extractor_);
    const base::FilePath name(title);
    if (IsSkippedEntry(name) || IsNestedArchive(name)) continue;
    Item item = {name.RemoveExtension(), extractor_->FormatTell(), IsCueFileName(name)};
    if (!item.is_sheet) contents.playable[item.base_name].push_back(item.position);
    const bool is_in_reach = extractor_->solid_bytes_before() <= kMostSolidBytes;
    int64_t duration = 0;
    if (!item.is_sheet && is_in_reach && sheets_to_measure.contains(item.base_name) &&
        !contents.durations.contains(item.base_name) && GetEntryMediaInfo(&duration)) {
      contents.durations[item.base_name] = duration;
    }
    if (index > last_index) continue;

    if (!item.is_sheet) {
      item.tracks.push_back({.title = title, .size = extractor_->size()});
    } else if (is_in_reach && cue_bytes < kMostCueBytes) {
      ParseCueEntry(&item);
      cue_bytes += std::min(extractor_->size(), CueSheet::kLargestSize) + BytesOf(item.tracks);
      // Behind a sheet that wasn't read, the indices would be wrong.
      if (item.tracks.empty() && abort_ && abort_->ShouldAbort()) break;
    }
    for (ArchiveTrack& track : item.tracks) track.index = index++;
    if (!item.tracks.empty()) contents.items.push_back(std::move(item));
  }
  return contents;
}

void Archive::ParseCueEntry(Item* item) {
  const void* bytes = nullptr;
  if (extractor_->size() > CueSheet::kLargestSize || extractor_->Data(&bytes)) return;
  CueSheet sheet(static_cast<const char*>(bytes), extractor_->size());
  std::vector<CueTrack> cue_tracks;
  sheet.ParseLines(cue_tracks);
  item->names_several_files = sheet.names_several_files();
  for (CueTrack& track : cue_tracks) {
    item->tracks.push_back({.album = std::move(track.album),
                            .title = std::move(track.title),
                            .performer = std::move(track.performer),
                            .duration = CueDuration(track.start, track.end),
                            .start = track.start,
                            .end = track.end});
  }
}

// The first of these entries that is known as sound; else the first.
int64_t Archive::FindAudio(const std::vector<int64_t>& positions) {
  const auto is_sound = [this](int64_t position) {
    int64_t duration = 0;
    return !extractor_->SeekEntry(position + 1) && GetEntryMediaInfo(&duration);
  };
  const auto found = std::ranges::find_if(positions, is_sound);
  return found == positions.end() ? positions.front() : *found;
}

bool Archive::GetEntryMediaInfo(int64_t* duration) {
  if (!media_info_delegate_ || extractor_->Stat()) return false;
  const auto stream = zenmo::Make<EntryProbe>(extractor_.get(), &probe_budget_);
  return media_info_delegate_->GetMediaInfo(stream.get(), duration);
}

}  // namespace playcore
