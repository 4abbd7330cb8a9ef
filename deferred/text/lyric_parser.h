// Reads lyrics in the two formats there are, and writes KRC files.
//
// KRC is timed word by word, and lies compressed in its files. LRC is plain text
// timed line by line. Both carry tags: "[ti:Song]".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "deferred/text/lyric_lines.h"
#include "platform/base/file_path.h"

namespace lyric::internal {

struct LyricTags {
  std::wstring id;  // "$000004D2" or decimal, see ParseIdTag
  std::wstring ar;
  std::wstring ti;
  std::wstring by;
  std::wstring hash;
  std::wstring al;
  std::wstring qq;
  std::wstring sign;
  int total = 0;  // milliseconds, both
  int offset = 0;

  void SetId(int lyric_id);
};

// 0 when the text is no id.
int ParseIdTag(const std::wstring& text);

// For one thread. A load that gives false leaves what was read before, or
// nothing; it never throws.
class LyricParser {
 public:
  // By the extension, .krc or .lrc.
  bool LoadFile(const base::FilePath& path);
  // Only the tags in front of the first line; other languages are left out.
  bool LoadKrcFile(const base::FilePath& path);
  bool LoadLrcFile(const base::FilePath& path);
  // A whole lyric, as the service sends it.
  bool LoadKrcData(std::string_view payload);

  // The text of a KRC file. A line that was read is written back as it was.
  std::wstring BuildText() const;
  // False when the file can't be written or the lyric is too long for one; an
  // old file is kept then.
  bool SaveAs(const base::FilePath& path) const;

  LyricTags& tags() { return tags_; }
  const std::vector<LyricLine>& lines() const { return lines_; }
  const std::vector<LanguageEntry>& language_entries() const { return language_entries_; }

 private:
  enum class Content { kKrcTags, kKrc, kLrc };

  bool Parse(std::wstring_view text, Content content);
  void ApplyTag(std::wstring_view key, std::wstring_view value, bool with_languages);
  bool ParseKrcLine(std::wstring_view line);
  void AddLrcLine(std::wstring_view line);
  void FillLrcDurations();
  void AlignLanguagesByWord();
  void AlignLanguagesByLine();

  LyricTags tags_;
  std::vector<LyricLine> lines_;
  size_t text_length_ = 0;  // of all KRC lines
  std::vector<LanguageEntry> language_entries_;
};

}  // namespace lyric::internal
