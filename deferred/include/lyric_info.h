// What is known of one lyric file: the record that the host stores.
#pragma once

#include <string>
#include <vector>

#include "platform/base/file_path.h"
#include "platform/base/md5.h"
#include "platform/base/time.h"

namespace lyric {

struct LyricInfo {
  // The record's key, see ILyricLocalManager::GetLyricFileDigest.
  base::MD5Digest path_digest = {};
  int32_t lyric_id = 0;
  base::Time last_used_time;
  // The bare name of a file in the lyric folder, the full path of another one.
  base::FilePath path;
  // Taken from the file name. Without a hash there it is all zeros.
  std::vector<std::wstring> singers;
  std::wstring title;
  base::MD5Digest song_hash = {};

  base::TimeDelta total;         // the length of the song that it was made for
  base::TimeDelta real_offset;   // as the user adjusted it
  base::TimeDelta offset;        // as the lyric came
  base::Time last_checked_time;  // that the file is still there
};

}  // namespace lyric
