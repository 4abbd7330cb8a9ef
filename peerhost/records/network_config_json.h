// The network core's configuration in a message of the host.
#pragma once

#include "nettrans/include/network_config.h"
#include "platform/base/values.h"

namespace transfer {

// Takes over each field that the message names and has in the right type. Without a
// work folder it becomes the service's data folder.
void ReadNetworkConfig(const base::DictionaryValue& message, zenmo_network::NetworkConfig* config);

}  // namespace transfer
