// What the download engine has uploaded to peers.
#pragma once

#include <vector>

#include "nettrans/include/p2p_records/engine_records.h"
#include "platform/base/values.h"

namespace transfer {

// Times are seconds.
struct UploadStatistics {
  int32_t lifeTime = 0;
  int32_t channelTimes[3] = {};
  int32_t totalUploadTime = 0;
  int32_t uploadTotalKBytes = 0;
  int32_t checksumHtml5Count = 0;
  std::vector<zenmo_p2p::PeerUploadRecord> sourcesUploadData;  // left out when empty
};

void WriteUploadStatistics(const UploadStatistics& statistics, base::DictionaryValue* message);

}  // namespace transfer
