// Where a lyric that was found or downloaded lies.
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
