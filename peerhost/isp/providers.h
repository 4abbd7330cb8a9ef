// Asks the servers to which provider a router belongs, and puts providers in order.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <stop_token>
#include <vector>

#include "nettrans/include/network.h"

namespace zenmo_network {

inline constexpr uint8_t kUnresolvedProvider = 254;

// The provider's code of each router. The key is the address as stored: its first octet is the
// number's lowest byte.
using ProviderMap = std::map<uint32_t, uint8_t>;

// Blocks for 6 s at most, and until it is stopped. An answer is entered under the router that it
// names; without one the map stays as it is.
void QueryProvider(INetwork& network, uint32_t router, const std::stop_token& stop,
                   ProviderMap* providers);

// Each code once, in the map's order, but 3, 8, 4 and 5 last and in this order. None while a
// router is unresolved.
std::optional<std::vector<uint8_t>> OrderProviders(const ProviderMap& providers);

}  // namespace zenmo_network
