// Refuses uploads.
#pragma once

#include "deferred/include/lyric_upload_manager.h"

namespace lyric::internal {

// Answers both calls with false at once. The arguments aren't read and the notify objects are
// never called, so a host must take the return value as the whole answer.
class LyricUploadManager : public ILyricUploadManager {
 public:
  bool AsyncCanUploadLyric(int, int, int32_t, const std::wstring&, const std::wstring&, int,
                           const base::MD5Digest&, ILyricCanUploadNotify*) override {
    return false;
  }
  bool AsyncUploadLyric(int, int, int, int32_t, const std::wstring&, const std::wstring&,
                        const std::wstring&, int, const base::MD5Digest&, std::vector<char>,
                        ILyricUploadedNotify*) override {
    return false;
  }
};

}  // namespace lyric::internal
