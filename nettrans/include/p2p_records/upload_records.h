// What the uploader tells.
#pragma once

#include <cstdint>
#include <string>

#include "platform/base/md5.h"

namespace zenmo_p2p {

// How one file stands.
struct UploadNotifyInfo {
  int64_t sessionID = 0;
  base::MD5Digest hash{};
  int32_t userID = 0;
  bool finished = false;
  bool paused = false;
  int32_t result = 0;       // an HRESULT
  wchar_t error[256] = {};  // zero-terminated
  int32_t fileSize = 0;
  int32_t sentSize = 0;
  int32_t speed = 0;
  int32_t estimatedTime = 0;
};

// The answer to IUploader::QueryUploadFileInfo.
struct UploadFileInfo {
  int64_t serialID = 0;
  int32_t userID = 0;
  base::MD5Digest hash{};
  int32_t result = 0;  // an HRESULT
  std::wstring error;
  std::string htmlCode;
  std::string flashURL;
};

struct UploadTimeStat {
  int32_t uploadFileSucCount = 0;
  int32_t uploadFileFailedCount = 0;
  int32_t uploadCount = 0;
  int32_t uploadFailedCount = 0;
  int32_t queryUrlCount = 0;
  int32_t queryUrlFailedCount = 0;
  int32_t queryUploadInfoCount = 0;
  int32_t queryUploadInfoFailedCount = 0;
  int32_t realUploadFileCount = 0;
  int32_t realUploadFileSucCount = 0;
  int32_t realUploadFileFailedCount = 0;
};

}  // namespace zenmo_p2p
