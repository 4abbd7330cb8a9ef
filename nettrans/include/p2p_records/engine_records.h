// What the download engine counts over all its tasks.
#pragma once

#include <cstdint>
#include <string>

namespace zenmo_p2p {

// One peer that was uploaded to.
struct PeerUploadRecord {
  int32_t peerIP = 0;
  int32_t speed = 0;
};

struct SpeedStat {
  int32_t hasFlagCount = 0;
  int32_t noHasFlagCount = 0;
  int32_t cloudDownByte = 0;
  int32_t cloudReqCount = 0;
  int32_t p2pDownByte = 0;
  int32_t cloudReqFailedCount = 0;
  int32_t queryDownUrlCount = 0;
  int32_t queryDownUrlFailedCount = 0;
};

// One request to a content server.
struct CloudRequestInfo {
  int32_t type = 0;
  std::string requestUrl;
  std::string finalUrl;
  std::string finalHost;
  int32_t responseCode = 0;
  int32_t failedFromStream = 0;
  int32_t failedFromStreamValid = 0;
  int32_t errorCode = 0;
  std::string requestTime;
  std::string userID;
};

}  // namespace zenmo_p2p
