// Uploads of lyrics. All are refused, and the notifies are never called.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/base/md5.h"
#include "platform/win32/unknown.h"

namespace lyric {

// Declared only, which is enough for the references below; a notify that reads its response needs
// the full type.
struct CanUploadLyricResponse;
struct UploadLyricFileTCPResponse;

struct ILyricCanUploadNotify : IUnknown {
  virtual void OnCanUpload(bool ok, const CanUploadLyricResponse& response) = 0;

 protected:
  // Neither public nor virtual: a holder can't delete a notify through this interface and lets it
  // go with Release.
  ~ILyricCanUploadNotify() = default;
};

struct ILyricUploadedNotify : IUnknown {
  virtual void OnUploaded(bool ok, const UploadLyricFileTCPResponse& response) = 0;

 protected:
  ~ILyricUploadedNotify() = default;
};

class ILyricUploadManager {
 public:
  virtual bool AsyncCanUploadLyric(int, int, int32_t, const std::wstring&, const std::wstring&, int,
                                   const base::MD5Digest&, ILyricCanUploadNotify*) = 0;
  virtual bool AsyncUploadLyric(int, int, int, int32_t, const std::wstring&, const std::wstring&,
                                const std::wstring&, int, const base::MD5Digest&, std::vector<char>,
                                ILyricUploadedNotify*) = 0;
  // Public and virtual, unlike the destructors of the notifies: this interface has no reference
  // count, so an owner can destroy the implementation through it.
  virtual ~ILyricUploadManager() = default;
};

}  // namespace lyric
