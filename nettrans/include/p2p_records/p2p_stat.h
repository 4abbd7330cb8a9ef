// The statistics of one finished download. The fields are named after the JSON keys that
// hosts read, misspellings included. A "sea file" server tells who has a file.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace zenmo_p2p {

// One peer that the download used.
struct SourceRecord {
  int32_t userID = 0;
  int32_t aveWndSize = 0;
  int32_t count = 0;
  int32_t checkSumRet = 0;
  int32_t ip = 0;
  int32_t aveSpeed = 0;
};

struct TP2PStat {
  using IntPair = std::pair<int32_t, int32_t>;

  // Peers and look-up servers.
  int32_t seaFileCount = 0;
  int32_t seaFileRequestCount = 0;
  int32_t srcTotalCount = 0;
  int32_t srcTimeout = 0;
  int32_t srcTimeoutW = 0;
  int32_t srcTimeoutN = 0;
  int32_t srcValid = 0;
  int32_t srcMaxSend = 0;
  int32_t srcUsed = 0;
  int32_t srcUsedW = 0;
  int32_t srcUsedN = 0;
  int32_t srcDownload = 0;
  int32_t srcHasDownload = 0;
  int32_t srcDownloadLastBlock = 0;
  int32_t totalBlock = 0;
  int32_t errorBlock = 0;
  int32_t duplicateBlock = 0;
  int32_t avgSpeed = 0;
  int32_t timeRecord64K = 0;
  int32_t avgSourceSpeed = 0;
  int32_t aveSourceWndSize = 0;
  bool success = false;
  int32_t errorCode = 0;
  bool hasPlaying = false;
  std::string hash;
  int32_t ownerCount = 0;
  int32_t downType = 0;
  bool seaFileLessThan50 = false;
  std::wstring fileSource;
  std::wstring resource_name;
  std::wstring path_file_name;
  bool radio = false;
  int32_t seaFileTimeOutCnt = 0;
  int32_t hashServerIndex = 0;
  int32_t fileNotExist = 0;
  int32_t firstTimeSealFileRespTime = 0;
  int32_t seaFileRespErrorCode = 0;
  IntPair downKByte;
  IntPair udpSeafile;
  IntPair tcpSeafile;
  IntPair callme;
  IntPair checkSumFailure;
  IntPair callmeFailure;
  std::map<int32_t, int32_t> callmeFailureReason;  // counts by reason
  IntPair checkSumTimeout;
  IntPair callmeTimeout;
  IntPair callmeNoFindUser;

  // The cloud download.
  int32_t cloudHasDown = 0;
  int32_t cloudIsFullDown = 0;
  int32_t cloudCantGetHash = 0;
  int32_t cloudNoHashCopy = 0;
  int32_t cloudKnownNoHash = 0;
  int32_t cloudIsDownFail = 0;
  int32_t cloudAvgReqSize = 0;
  int32_t cloudAvgDownSize = 0;
  int32_t cloudNumReq = 0;
  int32_t cloudNumReqBroken = 0;
  int32_t cloudFileDownSize = 0;
  int32_t cloudAvgFileDownSpeed = 0;
  int32_t cloudEnabled = 0;
  int32_t cloudIsDownSucc = 0;
  int32_t cloudSpanQueryHash = 0;
  int32_t cloudSpanDownResponse = 0;
  int32_t cloudIsFailWithHash = 0;
  int32_t cloudIsFailWithCloudDown = 0;
  int32_t cloudIsFailWithFullCloud = 0;
  int32_t cloudEnabledNotForCloudList = 0;
  int32_t cloudTrackResponseCode = 0;
  int32_t cloudTrackTimes = 0;
  int32_t cloudTrackMilliseconds = 0;
  int32_t cloudDownResponseCode = 0;
  std::wstring cloudQueryError;

  // The cloud buffer.
  int32_t cloudBufFirstBlockTime = 0;
  int32_t cloudBufAvgSpeed = 0;
  bool cloudBufEnable = false;
  int32_t hasCloudBufFlag = 0;
  bool cloudBufFailed = false;
  int32_t cloudBufResponseCode = 0;
  int32_t cloudBufUrlIP = 0;

  std::vector<SourceRecord> sources;
  int32_t sourceAvgWndSize = 0;
  int32_t sourceAvgSpeed = 0;

  // Content servers, and those of the user's Internet provider.
  int32_t cdnDownType = 0;  // hosts read it as another "downType"
  int32_t cloundUserType = 0;
  int32_t p2pDownKB = 0;
  int32_t cdnDownKB = 0;
  int32_t bufDownKB = 0;
  int32_t ispDownKB = 0;
  int32_t fullDownKB = 0;
  bool hasPlay = false;
  int32_t bitRate = 0;
  int32_t cdnRequestCount = 0;
  int32_t cdnRequestFailedCount = 0;
  int32_t cdnBufRequestCount = 0;
  int32_t cdnBufRequestFailedCount = 0;
  int32_t cdnRequestUrlCount = 0;
  int32_t cdnRequestUrlFailedCount = 0;
  int32_t cdnNotExsitCount = 0;
  int32_t cdnBufNotExsitCount = 0;
  int32_t cdnBufRespoenTime = 0;
  bool usingCdnWithoutFlag = false;
  int32_t cdnUrlResponeTime = 0;
  int32_t cdnDataResponeTime = 0;
  int32_t ispRequestCount = 0;
  int32_t ispRequestFailedCount = 0;
  int32_t ispFirstBlockTime = 0;
  int32_t ispAvgSpeed = 0;
  int32_t ispNotExsitCount = 0;
  int32_t ispSpeedSlowCount = 0;
  bool haveBackupCdn = false;
  bool usedBackupCdn = false;
};

}  // namespace zenmo_p2p
