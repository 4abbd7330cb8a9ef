// The download engine's configuration, as a host sends it.
#pragma once

#include "nettrans/include/p2p_records/transfer_config.h"
#include "platform/base/values.h"

namespace transfer {

// A key that is missing or of another kind gives its default: true for the three VIP
// accelerations, 100 for "next_buffer_percent_for_stop", else 0, false or the empty text.
// All numbers are JSON integers of 32 bits; their ranges are the engine's business.
zenmo_p2p::TransferConfig ReadTransferConfig(const base::DictionaryValue& message);

}  // namespace transfer
