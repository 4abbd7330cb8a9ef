// The core's counters, as members of the reports that a host gets unasked.
#pragma once

#include "nettrans/include/p2p_records/engine_records.h"
#include "nettrans/include/p2p_records/upload_records.h"
#include "platform/base/values.h"

namespace transfer {

// Songs from cloud buffers.
struct MusicCdnStat {
  int32_t cloudBufDownCount = 0;
  int32_t cloudFileDownCount = 0;
  int32_t cloudDownKBCount = 0;
};

void WriteCounters(const MusicCdnStat& stat, base::DictionaryValue* message);
void WriteCounters(const zenmo_p2p::SpeedStat& stat, base::DictionaryValue* message);
void WriteCounters(const zenmo_p2p::UploadTimeStat& stat, base::DictionaryValue* message);

}  // namespace transfer
