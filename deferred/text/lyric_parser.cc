/*
 * Turns the text of a lyric into tags, timed lines and entries in other languages, and writes them
 * out as KRC. Each load gets the whole text first and hands it to Parse, which clears the parser
 * and goes through the text line by line. Tags are tried before timed lines. What depends on other
 * lines waits until the last one is read: LRC durations, and the times that language entries take
 * from the lyric's lines by position. Saving builds the text from the same members and encodes it.
 */
#include "deferred/text/lyric_parser.h"

#include <algorithm>

#include "deferred/text/language_tag.h"
#include "deferred/text/line_patterns.h"
#include "deferred/text/lyric_text.h"
#include "platform/base/encodings.h"
#include "platform/base/files.h"
#include "platform/base/logging.h"
#include "platform/base/numbers.h"
#include "platform/base/strings.h"
#include "platform/base/thread.h"

namespace lyric::internal {
namespace {

// The durations of LRC lines come from the next line's start.
constexpr int kLastLrcLineDuration = 10'000;

// Blanks in front don't count, nor what follows the digits: " 500", "12ab".
int NumberIn(std::wstring_view text) {
  int number = 0;
  // The result can be ignored: number holds the digits read so far, or stays 0 when there are
  // none.
  base::StringToInt(base::TrimWhitespace(text), &number);
  return number;
}

// Words follow each other and end with their line. One that doesn't gets no
// duration, and one that comes too early begins where the word before it ends.
void CorrectWordTimes(int line_duration, std::vector<LyricWord>* words) {
  // Where the last word with acceptable times ended. Corrected words don't move it.
  int end = 0;
  for (LyricWord& word : *words) {
    // In 64 bits, as offset and duration can both be near INT_MAX.
    int64_t word_end = int64_t{word.offset} + word.duration;
    if (word.offset >= end && word_end <= line_duration) {
      end = static_cast<int>(word_end);
      continue;
    }
    LOG(INFO) << base::CurrentThreadName() << " " << base::WideToUTF8(word.text) << "|"
              << word.offset << ":" << word.duration << " Format-> " << end << ":0";
    // In a line of 1000 ms, <300,200,0> behind <0,500,0> is moved to 500 and gets duration 0. A
    // word that only ends too late keeps its offset.
    word.offset = std::max(word.offset, end);
    word.duration = 0;
  }
}

std::wstring WriteLine(const LyricLine& line) {
  // A line that was read goes out with the word times it came with, not with those that
  // CorrectWordTimes put into its words.
  if (!line.text.empty()) return line.text;
  std::wstring text =
      L"[" + std::to_wstring(line.start) + L"," + std::to_wstring(line.duration) + L"]";
  for (const LyricWord& word : line.words) {
    text += L"<" + std::to_wstring(word.offset) + L"," + std::to_wstring(word.duration) + L"," +
            std::to_wstring(word.extra) + L">" + word.text;
  }
  return text;
}

}  // namespace

void LyricTags::SetId(int lyric_id) { id = base::StringPrintf(L"$%08X", lyric_id); }

int ParseIdTag(const std::wstring& text) {
  if (text.find(L'$') == text.npos) return NumberIn(text);
  int id = 0;
  // Takes off "$" at both ends. The digits are the bits of the int, so "$FFFFFFFE" is -2, and id
  // stays 0 when there are none.
  base::HexStringToInt(base::TrimString(text, L"$"), &id);
  return id;
}

// With another extension nothing is parsed, and what was read before stays.
bool LyricParser::LoadFile(const base::FilePath& path) {
  if (base::EqualsIgnoreCase(path.Extension(), L".krc")) return LoadKrcFile(path);
  if (base::EqualsIgnoreCase(path.Extension(), L".lrc")) return LoadLrcFile(path);
  return false;
}

bool LyricParser::LoadKrcFile(const base::FilePath& path) {
  std::string text = ReadKrcFile(path);
  // An empty text means that reading or decoding failed. It must not reach Parse, which would
  // clear what was read before.
  return !text.empty() && Parse(base::UTF8ToWide(text), Content::kKrcTags);
}

bool LyricParser::LoadLrcFile(const base::FilePath& path) {
  std::wstring text = ReadLyricFile(path);
  return !text.empty() && Parse(text, Content::kLrc);
}

bool LyricParser::LoadKrcData(std::string_view payload) {
  std::string text = DecodeKrcPayload(payload);
  return !text.empty() && Parse(base::UTF8ToWide(text), Content::kKrc);
}

bool LyricParser::Parse(std::wstring_view text, Content content) {
  *this = LyricParser();
  while (!text.empty()) {
    size_t end = std::min(text.find(L'\n'), text.size());
    std::wstring_view line = text.substr(0, end);
    // The last line may have no line break; without the limit the prefix would be one longer than
    // the text.
    text.remove_prefix(std::min(end + 1, text.size()));
    while (line.ends_with(L'\r')) line.remove_suffix(1);
    if (line.empty()) continue;

    if (std::optional<Tag> tag = MatchTag(line)) {
      ApplyTag(tag->key, tag->value, content != Content::kKrcTags);
    } else if (content == Content::kKrcTags) {
      // The first line that is neither empty nor a tag ends the reading, so no lines are stored
      // and nothing has to be aligned.
      return true;
    } else if (content == Content::kLrc) {
      AddLrcLine(line);
    } else if (!ParseKrcLine(line)) {
      *this = LyricParser();
      // Gives up the lines stored so far, so that a failed load leaves no half lyric.
      return false;
    }
  }
  if (content == Content::kLrc) FillLrcDurations();
  if (content == Content::kKrc) {
    // A language tag can stand in front of the lines, so their times can be copied only now.
    AlignLanguagesByWord();
    AlignLanguagesByLine();
  }
  return true;
}

// Of a tag that is repeated the last value counts, but the languages of several tags add up.
// Unknown keys change nothing.
void LyricParser::ApplyTag(std::wstring_view key, std::wstring_view value, bool with_languages) {
  const struct {
    std::wstring_view key;
    std::wstring* text;
  } texts[] = {{L"id", &tags_.id}, {L"ar", &tags_.ar},     {L"ti", &tags_.ti},
               {L"by", &tags_.by}, {L"hash", &tags_.hash}, {L"al", &tags_.al},
               {L"qq", &tags_.qq}, {L"sign", &tags_.sign}};
  for (const auto& tag : texts) {
    if (tag.key == key) *tag.text = value;
  }
  if (key == L"total") tags_.total = NumberIn(value);
  if (key == L"offset") tags_.offset = NumberIn(value);
  if (key == L"language" && with_languages) {
    std::ranges::move(DecodeLanguageTag(value), std::back_inserter(language_entries_));
  }
}

// A line with several times is added once for each. False when the lines
// outgrow what a file could hold: a few marks more in a line that is full of
// them would take gigabytes.
bool LyricParser::ParseKrcLine(std::wstring_view line) {
  // A line without any time is left out, which is no failure.
  for (const LineTime& time : FindLineTimes(line)) {
    // Counted once for each time, before anything is copied: "[0,1][2,3]<0,1,0>twice" has 22
    // characters and adds 44. Lines with a single time can't reach the limit, as text has no more
    // wide characters than UTF-8 bytes.
    text_length_ += line.size();
    if (text_length_ > kLongestKrcText) return false;
    // Found anew for each time, because CorrectWordTimes fits the words to that time's duration.
    std::vector<LyricWord> words = FindWords(line);
    CorrectWordTimes(time.duration, &words);
    lines_.push_back({std::move(words), time.start, time.duration, std::wstring(line)});
  }
  return true;
}

void LyricParser::AddLrcLine(std::wstring_view line) {
  std::optional<LrcLine> parts = MatchLrcLine(line);
  if (!parts) return;
  LyricLine added;
  added.start = parts->start;
  added.text = line;
  // A line with only a time gets no word, so words[0] must not be used unchecked later.
  if (!parts->text.empty()) added.words.push_back({.text = std::wstring(parts->text)});
  lines_.push_back(std::move(added));
}

void LyricParser::FillLrcDurations() {
  for (size_t i = 0; i < lines_.size(); ++i) {
    LyricLine& line = lines_[i];
    line.duration = i + 1 < lines_.size() ? lines_[i + 1].start - line.start : kLastLrcLineDuration;
    if (!line.words.empty()) line.words[0].duration = line.duration;
  }
}

void LyricParser::AlignLanguagesByWord() {
  // The index moves on only past entries that stay, since erasing brings the next entry to the
  // same place.
  for (size_t i = 0; i < language_entries_.size();) {
    LanguageEntry& entry = language_entries_[i];
    if (entry.type != LanguageEntry::kByWord) {
      ++i;
      continue;
    }
    // Lines are paired by their position, which means nothing when the counts differ.
    if (entry.lines.size() != lines_.size()) {
      language_entries_.erase(language_entries_.begin() + i);
      continue;
    }
    for (size_t n = 0; n < lines_.size(); ++n) {
      const LyricLine& from = lines_[n];
      LyricLine& to = entry.lines[n];
      // One line that differs leaves all that follows without times.
      if (to.words.size() != from.words.size()) return;
      to.start = from.start;
      to.duration = from.duration;
      for (size_t w = 0; w < to.words.size(); ++w) {
        to.words[w].offset = from.words[w].offset;
        to.words[w].duration = from.words[w].duration;
        to.words[w].extra = from.words[w].extra;
      }
    }
    ++i;
  }
}

void LyricParser::AlignLanguagesByLine() {
  // Must come before the loop below, which indexes the entry's lines by the lyric's own count.
  std::erase_if(language_entries_, [this](const LanguageEntry& entry) {
    return entry.type == LanguageEntry::kByLine && entry.lines.size() != lines_.size();
  });
  for (LanguageEntry& entry : language_entries_) {
    if (entry.type != LanguageEntry::kByLine) continue;
    for (size_t n = 0; n < lines_.size(); ++n) {
      // Only the line gets times; its words can't be matched with the lyric's and keep theirs.
      entry.lines[n].start = lines_[n].start;
      entry.lines[n].duration = lines_[n].duration;
    }
  }
}

// Tags are written in a fixed order and even when empty, whatever the order they were read in.
std::wstring LyricParser::BuildText() const {
  const std::wstring_view parts[][2] = {
      {L"id", tags_.id.empty() ? L"$00000000" : std::wstring_view(tags_.id)},
      {L"ar", tags_.ar},
      {L"ti", tags_.ti},
      {L"by", tags_.by},
      {L"hash", tags_.hash},
      {L"al", tags_.al},
      {L"sign", tags_.sign},
      {L"qq", tags_.qq}};
  std::wstring text;
  auto add_tag = [&text](std::wstring_view key, std::wstring_view value) {
    text.append(L"[").append(key).append(L":").append(value).append(L"]\r\n");
  };
  for (const auto& [key, value] : parts) add_tag(key, value);
  add_tag(L"total", std::to_wstring(tags_.total));
  add_tag(L"offset", std::to_wstring(tags_.offset));
  add_tag(L"language", base::UTF8ToWide(EncodeLanguageTag(language_entries_)));
  for (const LyricLine& line : lines_) text += WriteLine(line) + L"\r\n";
  return text;
}

bool LyricParser::SaveAs(const base::FilePath& path) const {
  // The byte-order mark counts towards the longest text too. On reading, MatchTag accepts it in
  // front of the first tag.
  std::string payload = EncodeKrcPayload("\xEF\xBB\xBF" + base::WideToUTF8(BuildText()));
  // An empty payload means that the text was too long or couldn't be compressed. It has to be
  // caught before ReplaceFile, so that the old file survives.
  if (path.empty() || payload.empty() || !base::ReplaceFile(path, payload)) return false;
  LOG(INFO) << base::CurrentThreadName() << " LyricParser::SaveAs:" << lines_.size();
  return true;
}

}  // namespace lyric::internal
