// The download engine's configuration, for the scripted core's log.
#pragma once

#include <string>

#include "nettrans/include/p2p_records/transfer_config.h"

namespace scripted {

// A JSON object of all fields that a host can fill, each under its name in the record.
std::string ConfigText(const zenmo_p2p::TransferConfig& config);

}  // namespace scripted
