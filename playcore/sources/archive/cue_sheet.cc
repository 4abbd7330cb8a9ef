/*
 * Goes once through the decoded text, line by line, and collects tracks. ParseLine splits off the
 * keyword, and HandleKeyword stores the rest in current(): the album's template at first, the last
 * track once there is a FILE line and a track. TRACK copies the template, which is how a track
 * inherits earlier values. The views point into text_, so it must not change during a parse.
 */
#include "playcore/sources/archive/cue_sheet.h"

#include <algorithm>
#include <utility>

#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "playcore/common/text_file.h"

namespace playcore {
namespace {

constexpr size_t kLongestText = 1000;
constexpr std::wstring_view kSpaces = L" \t\r\n\v\f";

// Takes what stands before `end` off the front of `text`.
std::wstring_view TakeFront(std::wstring_view& text, size_t end) {
  // `end` may be npos, from a search that found nothing: then the whole text is taken and `text`
  // is left empty.
  const std::wstring_view front = text.substr(0, end);
  text.remove_prefix(front.size());
  return front;
}

// The same up to a separator, which is dropped.
std::wstring_view TakeUntil(std::wstring_view& text, wchar_t separator) {
  const std::wstring_view front = TakeFront(text, text.find(separator));
  TakeFront(text, 1);
  return front;
}

std::wstring_view TakeToken(std::wstring_view& line) {
  TakeFront(line, line.find_first_not_of(kSpaces));
  return TakeFront(line, line.find_first_of(kSpaces));
}

int32_t CleanInteger(std::wstring_view text) {
  int value = 0;
  return base::StringToInt(text, &value) ? value : 0;
}

// As far as its digits go: "1999-05" is 1999.
int32_t TakeInteger(std::wstring_view& line) {
  TakeFront(line, line.find_first_not_of(kSpaces));
  // The search for the end of the digits starts behind a sign, or it would stop at the sign and
  // take nothing.
  const size_t sign = line.starts_with(L'-') || line.starts_with(L'+') ? 1 : 0;
  return CleanInteger(TakeFront(line, line.find_first_not_of(L"0123456789", sign)));
}

// With quotes, only what stands between the first two counts; without a closing one, the rest of
// the line does. Trimming also removes the \r of a CRLF line, as lines are split at \n alone.
std::wstring TextValue(std::wstring_view rest) {
  if (rest.find(L'"') != rest.npos) {
    TakeUntil(rest, L'"');
    rest = TakeUntil(rest, L'"');
  }
  return base::TrimString(rest, L" \t\r\n").substr(0, kLongestText);
}

// Of "mm:ss:ff", with 75 frames a second.
int64_t Milliseconds(std::wstring_view time) {
  const int64_t minutes = CleanInteger(TakeUntil(time, L':'));
  const int64_t seconds = CleanInteger(TakeUntil(time, L':'));
  const int64_t frames = CleanInteger(time);
  // "03:25:50" is 205 seconds and 50 frames: 205,000 + 666 ms. A missing part is empty and counts
  // as 0.
  return (minutes * 60 + seconds) * 1000 + frames * 1000 / 75;
}

}  // namespace

int64_t CueDuration(int64_t start, int64_t end) {
  constexpr int64_t kUnitsPerMillisecond = 10'000;
  constexpr int64_t kLongest = INT64_MAX / kUnitsPerMillisecond;
  // The limit keeps the product within 64 bits. 1000 to 5000 ms gives 40,000,000.
  return std::clamp(end - start, -kLongest, kLongest) * kUnitsPerMillisecond;
}

CueSheet::CueSheet(const base::FilePath& path) {
  base::FileInfo info;
  if (base::GetFileInfo(path, &info) && info.size <= kLargestSize) text_ = ReadTextFile(path);
}

CueSheet::CueSheet(const char* bytes, size_t size) {
  if (size <= kLargestSize) text_ = DecodeTextFile({bytes, size});
}

void CueSheet::ParseLines(std::vector<CueTrack>& tracks) {
  album_ = {};
  after_file_ = false;
  file_has_track_ = false;
  first_file_.clear();
  names_several_files_ = false;
  tracks_.clear();
  // Goes on until there is one track too many, so that 999 tracks are kept but a sheet with 1000
  // loses them all.
  for (std::wstring_view rest = text_; !rest.empty() && tracks_.size() <= kMostTracks;) {
    ParseLine(TakeUntil(rest, L'\n'));
  }
  if (tracks_.size() > kMostTracks) tracks_.clear();
  tracks = std::move(tracks_);
}

void CueSheet::ParseLine(std::wstring_view line) {
  static constexpr std::pair<std::wstring_view, Keyword> kKeywords[] = {
      {L"DATE", Keyword::kDate},       {L"GENRE", Keyword::kGenre},
      {L"COMMENT", Keyword::kComment}, {L"PERFORMER", Keyword::kPerformer},
      {L"TITLE", Keyword::kTitle},     {L"FILE", Keyword::kFile},
      {L"TRACK", Keyword::kTrack},     {L"INDEX", Keyword::kIndex},
  };
  std::wstring_view token = TakeToken(line);
  const bool is_remark = token == L"REM";
  // Only one REM is taken off: "REM REM TRACK 2" leaves REM as the keyword, which matches nothing.
  if (is_remark) token = TakeToken(line);
  // A name that somebody has replaced and left as a remark is no other file.
  if (token == L"FILE" && !is_remark) CountFile(base::ToLowerASCII(TextValue(line)));
  for (const auto& [name, keyword] : kKeywords) {
    if (token == name) HandleKeyword(keyword, line);
  }
}

void CueSheet::HandleKeyword(Keyword keyword, std::wstring_view rest) {
  switch (keyword) {
    case Keyword::kDate: current().date = TakeInteger(rest); break;
    case Keyword::kGenre: current().genre = TakeToken(rest).substr(0, kLongestText); break;
    case Keyword::kComment: break;
    case Keyword::kPerformer: current().performer = TextValue(rest); break;
    case Keyword::kTitle: current().title = TextValue(rest); break;
    case Keyword::kFile:
      after_file_ = true;
      // Times start anew in each file, so the first index in this one must not end a track of the
      // file before.
      file_has_track_ = false;
      (current().file.empty() ? current() : album_).file = TextValue(rest);
      break;
    case Keyword::kTrack:
      tracks_.push_back(album_);
      current().number = TakeInteger(rest);
      break;
    case Keyword::kIndex: HandleIndex(rest); break;
  }
}

void CueSheet::CountFile(const std::wstring& name) {
  // Names arrive in lower case, so "A.wav" and "A.WAV" are one file.
  if (first_file_.empty()) first_file_ = name;
  names_several_files_ |= name != first_file_;
}

void CueSheet::HandleIndex(std::wstring_view rest) {
  // TakeInteger also moves `rest` on to the time, which the next line reads.
  if (!after_file_ || TakeInteger(rest) != 1) return;
  const int64_t time = Milliseconds(TakeToken(rest));
  current().start = time;
  // The track before ends where this one starts, but only when a track has already begun in the
  // same file.
  if (tracks_.size() > 1 && file_has_track_) tracks_[tracks_.size() - 2].end = time;
  file_has_track_ = !tracks_.empty();
}

}  // namespace playcore
