// A LyricFile that tells what it was made with.
#pragma once

#include "common/unknown.h"
#include "deferred/include/lyric_file.h"

namespace lyric::internal {

// Carries a path, a lyric id and two offsets from a look-up to the caller. The fields are const,
// so they can be read without a lock. A default one has an empty path and the id 0.
class LyricFileImpl : public zenmo::Implements<LyricFile> {
 public:
  LyricFileImpl() = default;
  // The path is taken by value and moved in, which saves a copy for temporaries.
  LyricFileImpl(base::FilePath path, int lyric_id, base::TimeDelta offset,
                base::TimeDelta real_offset)
      : path_(std::move(path)), lyric_id_(lyric_id), offset_(offset), real_offset_(real_offset) {}

  base::FilePath GetPath() override { return path_; }
  int GetLyricId() override { return lyric_id_; }
  base::TimeDelta GetOffset() override { return offset_; }
  base::TimeDelta GetRealOffset() override { return real_offset_; }

 private:
  const base::FilePath path_;
  const int lyric_id_ = 0;
  const base::TimeDelta offset_;
  const base::TimeDelta real_offset_;
};

}  // namespace lyric::internal
