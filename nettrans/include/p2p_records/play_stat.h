// How a download served the song that was played from it. The fields are named after the
// JSON keys that hosts read, misspellings included. Times are milliseconds.
#pragma once

#include <cstdint>

namespace zenmo_p2p {

struct [[gnu::packed]] PlaySourceItem {
  uint32_t ip = 0;
  uint16_t port = 0;
  uint8_t sourceType = 0;  // 1 or 2 by the peer's kind, else 0
  uint8_t natType = 0;
  uint8_t currentStatus = 0;
  uint16_t downloadSpeed = 0;
  uint16_t downloadSize = 0;
};
static_assert(sizeof(PlaySourceItem) == 13);

struct TaskPlayStat {
  uint8_t hashType = 0;
  uint8_t useCdnGuarantees = 0;
  uint8_t useCdnSpeedUp = 0;
  uint8_t useCdnIdleTime = 0;
  uint8_t cdn200kStaus = 0;
  int32_t cdn200KTimeConsuming = 0;
  uint8_t cdnFullTextTrackerStaus = 0;
  int32_t cdnFullTextTrackerReqTimeConsuming = 0;
  uint16_t cdnFullTextTrackerReqTimes = 0;
  uint16_t cdnFullTextTrackerReqFailedTimes = 0;
  int32_t cdnFullTextDataSize = 0;
  int32_t cdnFullTextDataReqTimeConsuming = 0;
  uint16_t cdnFullTextDataReqTimes = 0;
  uint16_t cdnFullTextDataReqFailedTimes = 0;
  uint8_t seaFileSendTimes = 0;
  uint8_t seaFileRecvTimes = 0;
  int32_t seaFileReqTimeConsuming = 0;
  int32_t seaFileSuccessToSecBufTimeConsuming = 0;
  uint16_t sourceTotalCount = 0;
  uint16_t waitSourceTotalCount = 0;
  uint16_t discardSourceTotalCount = 0;
  uint16_t usingSourceTotalCount = 0;
  uint16_t historyUseSourceTotalCount = 0;

  // The caller's array, or null. No more than `itemCapacity` items are written.
  PlaySourceItem* items = nullptr;
  int32_t itemCapacity = 0;
};

}  // namespace zenmo_p2p
