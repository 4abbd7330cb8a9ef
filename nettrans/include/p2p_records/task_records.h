// The small answers to questions about one download task.
#pragma once

#include <cstdint>
#include <string>

#include "platform/base/md5.h"

namespace zenmo_p2p {

struct TaskState {
  base::MD5Digest hash{};
  std::wstring fileName;
  int32_t fileID = 0;
  int64_t fileSize = 0;
  int32_t downType = 0;
  int32_t status = 0;
};

// Kilobytes received.
struct TaskDownloadVolume {
  int32_t marker = 0;  // the caller sets it to 255
  int32_t reserved = 0;
  int32_t downKBP2p = 0;  // from peers
  int32_t downKBCdn = 0;  // from content servers
};

struct TaskSourceStat {
  int32_t seaFileCount = 0;  // look-ups of sources
  int32_t seaFileTimeout = 0;
  int32_t srcTotal = 0;
  int32_t srcValid = 0;
  int32_t srcHasDownload = 0;  // sources that have sent data
};

struct TaskMusicInfo {
  uint8_t isp = 0;  // the Internet provider
  std::string hash;
  std::wstring musicName;
  std::wstring fileSource;
  uint16_t bitRate = 0;
  int32_t cloudBufferFlag = 0;
};

struct CloudDownStat {
  bool used = false;
  int32_t avgSpeed = 0;
  int32_t requestCount = 0;
  int32_t failedRequestCount = 0;
  int32_t ip = 0;
  std::string url;
};

}  // namespace zenmo_p2p
