// The report of a finished download.
#pragma once

#include "nettrans/include/p2p_records/p2p_stat.h"
#include "platform/base/values.h"

namespace transfer {

// Five objects: "dlDetail" for peers and look-up servers, "cdDetail" for the cloud download,
// "cbDetail" for the cloud buffer, "cdnDetail" for content servers, "suDetail" for the sources.
void WriteDownloadReport(const zenmo_p2p::TP2PStat& stat, base::DictionaryValue* message);

}  // namespace transfer
