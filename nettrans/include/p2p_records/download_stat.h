// The statistics of a download task, while it runs and as its result. The fields are named
// after the JSON keys that hosts read, misspellings included.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace zenmo_p2p {

// One active source of a task.
struct SourceStatItem {
  uint32_t ip = 0;
  uint16_t port = 0;
  uint8_t sourceType = 0;
  uint8_t subType = 0;
  uint8_t dropped = 0;  // 1 once the task took it off its working list
  int32_t speed = 0;    // the average; -1 when unknown
  uint8_t active = 0;
  uint8_t state = 0;
  int32_t counter = 0;
  uint8_t level = 0;
  uint8_t spare = 0;
  uint8_t pending = 0;
};

struct CloudBufferStat {
  int32_t cloudBufFirstBlockTime = 0;
  int32_t cloudBufAvgSpeed = 0;
  bool cloudBufEnable = false;
  int32_t hasCloudBufFlag = 0;
  bool cloudBufFailed = false;
  int32_t cloudBufResponseCode = 0;
  int32_t ip = 0;
  int32_t totalTime = 0;
};

struct TaskDownloadStat {
  uint8_t isp = 0;
  std::string hash;  // 32 upper-case hexadecimal digits
  int32_t fileSize = 0;
  int32_t hasDownloadSize = 0;  // bytes; 0 when unknown
  int32_t seafileCount = 0;
  int32_t seafileTimeoutCount = 0;
  int32_t cdnSeafileCount = 0;
  int32_t cdnSeafileTimeoutCount = 0;
  int32_t sourceCount = 0;
  int32_t sourceAvgSpeed = 0;
  int32_t avgSpeed = 0;
  int32_t sourceTimeoutRate = 0;     // percent
  int32_t souceHasDownloadRate = 0;  // percent
  int32_t sourceChecksumCount = 0;
  int32_t sourceChecksumTimeout = 0;
  int32_t sourceChecksumFileNoExist = 0;
  int32_t sourceChecksumChannelFull = 0;
  CloudBufferStat cloudBuffer;
  int32_t theHighestSpeed = 0;
  int32_t totalAvgSpeed = 0;
  int32_t thisHighestSpeed = 0;
  int32_t firstP2PBlockRecvTime = 0;
  std::vector<SourceStatItem> sources;
};

struct TaskResultStat {
  bool hasSendLess30K = false;  // whether the task's TaskDownloadStat has been read
  uint8_t isp = 0;
  std::string hash;  // 32 upper-case hexadecimal digits
  bool success = false;
  int32_t failedCode = 0;
  int32_t avgSpeed = 0;
  int32_t seafileCount = 0;
  int32_t seafileTimeoutCount = 0;
  int32_t cdnSeafileCount = 0;
  int32_t cdnSeafileTimeoutCount = 0;
  int32_t sourceCount = 0;
  int32_t sourceAvgSpeed = 0;
  int32_t sourceTimeoutRate = 0;     // percent
  int32_t souceHasDownloadRate = 0;  // percent
  int32_t sourceChecksumCount = 0;
  int32_t sourceChecksumTimeout = 0;
  int32_t sourceChecksumFileNoExist = 0;
  int32_t sourceChecksumChannelFull = 0;
  CloudBufferStat cloudBuffer;
  int32_t theHighestSpeed = 0;
  int32_t thisHighestSpeed = 0;
  int32_t thisLowestSpeed = 0;
  int32_t less30KCount = 0;
  int32_t firstP2PBlockRecvTime = 0;
  std::vector<SourceStatItem> sources;
  int32_t cloudDownCount = 0;
  int32_t cloudDownFailedCount = 0;
  int32_t cloudDownAvgSpeed = 0;
};

}  // namespace zenmo_p2p
