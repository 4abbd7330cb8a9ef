// Where a lyric that was found or downloaded lies.
//
// A KRC file is "krc", a byte of any value, and a zlib stream behind a scramble that
// zenmo::ApplyScrambleKey (common/scramble.h) takes off, from the fifth byte on. Its text is
// UTF-8, often behind a byte-order mark, of 204,800 bytes at most. Behind tags such as
// "[ti:Title]" comes a line for each of the lyric's, with its start and duration; those of a word
// count from the line's start:
//
//   [12000,2500]<0,300,0>Hel<300,2200,0>lo
//
// An LRC file is plain text in UTF-8, UTF-16 with a byte-order mark, or code page 936:
//
//   [00:12.00]Hello
//
// KRC's times are milliseconds. A line is due at its start less GetRealOffset.
#pragma once

#include "platform/base/file_path.h"
#include "platform/base/time.h"
#include "platform/win32/unknown.h"

namespace lyric {

// Doesn't change once the host has it. Any thread.
struct LyricFile : IUnknown {
  // Empty when there is no lyric.
  virtual base::FilePath GetPath() = 0;
  virtual int GetLyricId() = 0;
  // Part of the lyric's identity, together with its id.
  virtual base::TimeDelta GetOffset() = 0;
  // What the user made of it.
  virtual base::TimeDelta GetRealOffset() = 0;

 protected:
  ~LyricFile() = default;
};

}  // namespace lyric
