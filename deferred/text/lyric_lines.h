// The timed text of a lyric. All times are in milliseconds.
#pragma once

#include <string>
#include <vector>

namespace lyric::internal {

struct LyricWord {
  int offset = 0;  // from the start of its line
  int duration = 0;
  int extra = 0;  // the third number of a KRC word
  std::wstring text;
};

struct LyricLine {
  std::vector<LyricWord> words;
  int start = 0;
  int duration = 0;
  std::wstring text;  // the line as it was read; none in a LanguageEntry
};

// The lyric once more in another language or script.
struct LanguageEntry {
  // Word by word beside the lyric's own lines, or only line by line.
  enum Type { kByWord = 0, kByLine = 1 };
  int type = kByWord;
  int language = 0;  // 0 to 2
  std::vector<LyricLine> lines;
};

}  // namespace lyric::internal
