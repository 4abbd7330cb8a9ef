// The forms of a line in KRC and LRC text. Lines come without their line break;
// one that has a carriage return inside is no tag and no LRC line.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "deferred/text/lyric_lines.h"

namespace lyric::internal {

// "[ti:Song]": one of the known keys, in any case. The value ends at the line's
// last "]", and begins behind the last key in front of it.
struct Tag {
  std::wstring_view key;
  std::wstring_view value;
};
std::optional<Tag> MatchTag(std::wstring_view line);

// Every "[1000,2500]" of a KRC line: start and duration.
struct LineTime {
  int start;
  int duration;
};
std::vector<LineTime> FindLineTimes(std::wstring_view line);

// Every "<0,300,0>word" of a KRC line, with the times that stand there. A
// duration that is negative or no number is 0; a word without text is left out.
std::vector<LyricWord> FindWords(std::wstring_view line);

// "[01:02.50][01:30.00]text". Of several times the last one counts.
struct LrcLine {
  int start;
  std::wstring_view text;
};
std::optional<LrcLine> MatchLrcLine(std::wstring_view line);

}  // namespace lyric::internal
