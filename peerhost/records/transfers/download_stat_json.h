// The statistics of a download task, while it runs and as its result.
//
// "p2pSourceInfo" is hexadecimal text of 22 bytes for each source, lowest byte first:
//   ip 4, port 2, sourceType, subType, dropped, speed 4, state, counter 4, level, spare,
//   pending, active
#pragma once

#include "nettrans/include/p2p_records/download_stat.h"
#include "platform/base/values.h"

namespace transfer {

// Up to 930 sources, and 20 bytes of the next one.
void WriteDownloadStat(const zenmo_p2p::TaskDownloadStat& stat, base::DictionaryValue* message);
// Up to 901 sources.
void WriteResultStat(const zenmo_p2p::TaskResultStat& stat, base::DictionaryValue* message);

}  // namespace transfer
