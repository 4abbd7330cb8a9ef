// Turns the text of a cue sheet into its tracks.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/file_path.h"

namespace playcore {

// Texts are cut at 1,000 characters.
struct CueTrack {
  std::wstring file;  // only text: nobody opens it
  std::wstring title;
  std::wstring performer;
  std::wstring album;  // no line sets it
  std::wstring genre;
  int32_t number = 0;
  int64_t start = 0;  // ms
  int64_t end = -1;   // ms; below the start when the track runs to the end of its file
  int32_t date = 0;
};

// The time between two points in ms, in units of 100 ns.
int64_t CueDuration(int64_t start, int64_t end);

// Knows eight keywords, in upper case, and only INDEX 01. It never fails: other lines are passed
// over, and a number that can't be read is 0. A track has what the lines before the first TRACK
// say, until its own lines say otherwise.
class CueSheet {
 public:
  // A sheet beyond either has no tracks.
  static constexpr int64_t kLargestSize = 1 << 20;  // bytes
  static constexpr size_t kMostTracks = 999;

  // Both decode as ReadTextFile does. A file that can't be read is an empty sheet.
  explicit CueSheet(const base::FilePath& path);
  CueSheet(const char* bytes, size_t size);

  size_t TextLength() const { return text_.size(); }
  // Replaces what `tracks` holds.
  void ParseLines(std::vector<CueTrack>& tracks);
  // Of the lines that were parsed.
  bool names_several_files() const { return names_several_files_; }

 private:
  enum class Keyword { kDate, kGenre, kComment, kPerformer, kTitle, kFile, kTrack, kIndex };

  void ParseLine(std::wstring_view line);
  void HandleKeyword(Keyword keyword, std::wstring_view rest);
  void CountFile(const std::wstring& name);
  void HandleIndex(std::wstring_view rest);
  CueTrack& current() { return after_file_ && !tracks_.empty() ? tracks_.back() : album_; }

  std::wstring text_;
  CueTrack album_;
  bool after_file_ = false;
  bool file_has_track_ = false;  // one begins in the file that was named last
  std::wstring first_file_;
  bool names_several_files_ = false;
  std::vector<CueTrack> tracks_;
};

}  // namespace playcore
