// How a download served the song that was played from it.
#pragma once

#include <span>

#include "nettrans/include/p2p_records/play_stat.h"
#include "platform/base/values.h"

namespace transfer {

// `sources` become "sourceList"; the record's own pointer to them isn't read.
void WritePlayStat(const zenmo_p2p::TaskPlayStat& stat,
                   std::span<const zenmo_p2p::PlaySourceItem> sources,
                   base::DictionaryValue* message);

}  // namespace transfer
