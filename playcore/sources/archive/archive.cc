#include "playcore/sources/archive/archive.h"

#include <algorithm>

#include "platform/base/encodings.h"
#include "platform/base/strings.h"
#include "playcore/sources/archive/cue_sheet.h"

namespace playcore {
namespace {

// A sheet that packs into 100 bytes can have a text of 1 MB and give tracks of 8 MB. Once an
// archive's sheets have so many bytes of both, some 100,000 usual tracks, its further sheets
// have none.
constexpr size_t kMostCueBytes = 48 << 20;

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
  Contents contents = Walk(INT32_MAX);

  std::map<base::FilePath, int64_t> durations;  // of the audio of sheets, by base name
  for (Item& item : contents.items) {
    if (!item.is_sheet) continue;
    const auto [duration, is_new] = durations.try_emplace(item.base_name, 0);
    const auto audio = contents.playable.find(item.base_name);
    if (is_new && audio != contents.playable.end()) {
      duration->second = FindAudio(audio->second).duration;
    }
    FixOpenTrackEnd(duration->second, &item.tracks);
  }
  for (Item& item : contents.items) {
    const bool is_audio_of_sheet = !item.is_sheet && durations.contains(item.base_name);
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
    position = candidates.size() == 1 ? candidates[0] : FindAudio(candidates).position;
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

// The items end with the one that holds `last_index`; none is without tracks. The playable
// entries are those of the whole archive.
Archive::Contents Archive::Walk(int32_t last_index) {
  Contents contents;
  int32_t index = 0;
  size_t cue_bytes = 0;
  for (; !extractor_->done() && !extractor_->Stat(); extractor_->Next()) {
    const std::wstring title = EntryName(*extractor_);
    const base::FilePath name(title);
    if (IsSkippedEntry(name) || IsNestedArchive(name)) continue;
    Item item = {name.RemoveExtension(), extractor_->FormatTell(), IsCueFileName(name)};
    if (!item.is_sheet) contents.playable[item.base_name].push_back(item.position);
    if (index > last_index) continue;

    if (!item.is_sheet) {
      item.tracks.push_back({.title = title, .size = extractor_->size()});
    } else if (cue_bytes < kMostCueBytes) {
      item.tracks = ParseCueEntry();
      cue_bytes += std::min(extractor_->size(), CueSheet::kLargestSize) + BytesOf(item.tracks);
      // Behind a sheet that wasn't read, the indices would be wrong.
      if (item.tracks.empty() && abort_ && abort_->ShouldAbort()) break;
    }
    for (ArchiveTrack& track : item.tracks) track.index = index++;
    if (!item.tracks.empty()) contents.items.push_back(std::move(item));
  }
  return contents;
}

std::vector<ArchiveTrack> Archive::ParseCueEntry() {
  const void* bytes = nullptr;
  if (extractor_->size() > CueSheet::kLargestSize || extractor_->Data(&bytes)) return {};
  std::vector<CueTrack> cue_tracks;
  CueSheet(static_cast<const char*>(bytes), extractor_->size()).ParseLines(cue_tracks);

  std::vector<ArchiveTrack> tracks;
  for (CueTrack& track : cue_tracks) {
    tracks.push_back({.album = std::move(track.album),
                      .title = std::move(track.title),
                      .performer = std::move(track.performer),
                      .duration = CueDuration(track.start, track.end),
                      .start = track.start,
                      .end = track.end});
  }
  return tracks;
}

// The first of these entries that is known as sound; else the first, of an unknown length.
Archive::Audio Archive::FindAudio(const std::vector<int64_t>& positions) {
  for (int64_t position : positions) {
    int64_t duration = 0;
    if (!extractor_->SeekEntry(position + 1) && GetEntryMediaInfo(&duration)) {
      return {position, duration};
    }
  }
  return {positions.front(), 0};
}

// Straight from the extractor: a look at the headers is not worth a thread and a cache.
bool Archive::GetEntryMediaInfo(int64_t* duration) {
  if (!media_info_delegate_) return false;
  const scoped_refptr<ArchiveStream> stream = ArchiveStream::Open(extractor_);
  return stream && media_info_delegate_->GetMediaInfo(stream.get(), duration);
}

}  // namespace playcore
